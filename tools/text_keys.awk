# Writes a TEXT_KEY line for every text that code can name: awk -f text_keys.awk keys.txt en.txt
/^\/\// { next }
FNR == NR { print "TEXT_KEY(" $1 ", " $3 ")"; known[$1]; next }
/^[A-Za-z_][A-Za-z0-9_]* = / && !($1 in known) { print "TEXT_KEY(" $1 ", engine::TextKey::EntryOf(\"" $1 "\"))" }
