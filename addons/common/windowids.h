/*
 * Gives the class IDs by which plug-ins refer to each other's windows. A plug-in's factory passes
 * its ID to AddOn, and tables such as the pages of a tab window or the openers on a strip's label
 * use the same constant to reach it. The IDs are constant expressions, so they can stand in
 * constexpr tables, and being inline they have one definition however many sources include them.
 */
#pragma once

#include "platform/pages.h"

// The plug-ins whose windows others open.
inline constexpr GUID CLSID_InputLayerOverview = uuid(0x26A83D06, 0x6359, 0x4AEE, 0xBD8E, 0x1E48D9A5BE6B);
inline constexpr GUID CLSID_StereoInOverview = uuid(0x957F37B6, 0xDC40, 0x499B, 0x8D9F, 0x069D930BF602);
inline constexpr GUID CLSID_MixOverview = uuid(0x625E5D9D, 0x92B3, 0x403F, 0x95A6, 0xB115EEE0C540);
inline constexpr GUID CLSID_MatrixOverview = uuid(0xA10B8F09, 0x8960, 0x4E7F, 0x998D, 0xEC4BE8E35FC5);
inline constexpr GUID CLSID_StereoMonoOverview = uuid(0x65CCF5BB, 0xC352, 0x4318, 0xB528, 0x591848CA8354);
inline constexpr GUID CLSID_DCAOverview = uuid(0xBA017FF8, 0x2A53, 0x42CA, 0xB39C, 0xE56EA927E017);
// The labels of the strips open this one with two entries: 1 for the main view and 2, with Control
// held, for the additional one.
inline constexpr GUID CLSID_SelectedChannel = uuid(0x95304B36, 0x33F5, 0x4803, 0xB8D7, 0x8DFFC9E2C22B);
inline constexpr GUID CLSID_LibTemplate = uuid(0x8FF5A98A, 0x6E8D, 0x4BBD, 0xB919, 0xCEF6DB362535);
inline constexpr GUID CLSID_Library = uuid(0x2180E9EA, 0x0D61, 0x4604, 0xBE33, 0x6FCC71E6F521);
inline constexpr GUID CLSID_InputMeter = uuid(0x42D0D534, 0x3D24, 0x44F1, 0xB668, 0xB559CBFC18D5);
inline constexpr GUID CLSID_OutputMeter = uuid(0xC743D322, 0x4638, 0x4F51, 0x9992, 0x90DFE9B1DD45);
inline constexpr GUID CLSID_MeterTabs = uuid(0x43E8E2A4, 0x68E3, 0x4A4D, 0x9030, 0x5A1C02DEE859);
inline constexpr GUID CLSID_InputPatch = uuid(0x9685401C, 0x26EC, 0x4E11, 0x9E8C, 0x8992B298984F);
inline constexpr GUID CLSID_OutputPatch = uuid(0xB64E22E7, 0x5004, 0x4657, 0xB393, 0x2A824D1B36E4);
inline constexpr GUID CLSID_InputInsertPatch = uuid(0x3F5455D4, 0x9D40, 0x4322, 0xBA87, 0xF8A59DD25B03);
inline constexpr GUID CLSID_OutputInsertPatch = uuid(0xFBAA4A47, 0x502F, 0x4D8D, 0x919F, 0x369E1B12D850);
// The direct out patch plug-in registers its single entry under this ID.
inline constexpr GUID CLSID_DirectOutPatch = uuid(0x5ECEF38A, 0x3EAD, 0x4567, 0xB96E, 0xD9C1C652635F);
inline constexpr GUID CLSID_PatchList = uuid(0x27CE54AF, 0x193B, 0x40FD, 0xBDE0, 0xEC7B149F5906);
inline constexpr GUID CLSID_GEQ31 = uuid(0x0C7E9F91, 0x94A8, 0x4EE9, 0xA1F8, 0x934524DF27D8);
inline constexpr GUID CLSID_Varo15GEQ = uuid(0x466FCA50, 0xBDE3, 0x49E0, 0x8840, 0x6FAFA7A2CBA2);
inline constexpr GUID CLSID_Effect = uuid(0xBDCCE7BE, 0x08B7, 0x4E95, 0xA5B7, 0xA2965BC8F3DD);
inline constexpr GUID CLSID_Rack = uuid(0x14B5FCE1, 0x640E, 0x44D2, 0xB4A8, 0x6F5FF2F858C4);
inline constexpr GUID CLSID_RackModule = uuid(0xBD2C73AC, 0x1972, 0x4EFB, 0x8BD6, 0xB78022FA92F4);
inline constexpr GUID CLSID_RecallSafe = uuid(0x6DB05177, 0x93B1, 0x4D19, 0xB4B0, 0x8D8B1260AC5E);
inline constexpr GUID CLSID_MuteGroupAssign = uuid(0x06D49FCF, 0x8ADF, 0x4313, 0xBD37, 0xFA2237CFA773);
// Registered by a plug-in of its own and also the first page of CLSID_GroupLinkTabs, so the same
// ID serves both the window and the tab.
inline constexpr GUID CLSID_DCAGroupAssign = uuid(0xB34A07CB, 0x20C2, 0x4691, 0xA483, 0x4F1A793172AD);
inline constexpr GUID CLSID_ChannelLink = uuid(0x4704273C, 0x5D2D, 0x41B6, 0x981A, 0x379606ECA298);
// The window that holds the DCA group, mute group and channel link windows as its pages, in that
// order.
inline constexpr GUID CLSID_GroupLinkTabs = uuid(0x5CF11C6F, 0x513E, 0x4B18, 0xBAEF, 0x743A90DE9DDB);
inline constexpr GUID CLSID_Scene = uuid(0x5F6C011C, 0x83DC, 0x4D07, 0x8B6C, 0x618FB7192221);
