#pragma once

#include <filesystem>
#include <string>

#include "components/enums.h"

/// Everything that the text of a level of this campaign can say.
std::string WordsOf(treadline::CampaignTypeEnum campaign);

/// The drawings that stand behind its roads, each with its name. Returns the exit code.
int DrawWords(treadline::CampaignTypeEnum campaign, const std::filesystem::path& file);
