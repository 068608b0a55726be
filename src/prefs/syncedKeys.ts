/**
 * The preferences that follow the account from device to device, in the order in which a sync handles them. Includes
 * keys that only other versions of the app use.
 */
export const SYNCED_PREF_KEYS = [
  'quorvel.prefs.theme',
  'quorvel.prefs.mode',
  'quorvel.prefs.look',
  'quorvel.prefs.art',
  'quorvel.prefs.unitSort',
  'quorvel.prefs.rosterSort',
  'quorvel.prefs.hideUnfinishedLists',
  'quorvel.prefs.newListsActive',
  'quorvel.prefs.shareNewLists',
  'quorvel.prefs.listLanguage',
  'quorvel.prefs.englishNames',
  'quorvel.prefs.defaultLoadouts',
  'quorvel.prefs.showLegends',
  'quorvel.prefs.collection.ownedOnly',
  'quorvel.prefs.collection.showOwned',
  'quorvel.prefs.collection.countBy',
  'quorvel.prefs.collection.sectionOrder',
  'quorvel.prefs.collection.locked',
  'quorvel.prefs.datasheetFolds',
  'quorvel.prefs.stratagemView',
  'quorvel.prefs.coreAbilityNames',
  'quorvel.prefs.trackerFolds',
  'quorvel.prefs.battleTracking',
  'quorvel.prefs.battleManualDraws',
  'quorvel.prefs.battleOppManualDraws',
  'quorvel.prefs.battlePoints',
  'quorvel.prefs.threatRange',
  'quorvel.prefs.rowPriorities',
  'quorvel.prefs.rowReminders',
  'quorvel.prefs.turnLayouts',
  'quorvel.battle.layout.auto.theirs.v1',
  'quorvel.prefs.trackerOrder',
  'quorvel.prefs.hqTiles',
  'quorvel.prefs.sheetLayout',
  'quorvel.prefs.layoutLocked',
  'quorvel.prefs.lookChosen',
  'quorvel.battle.layout.manual.v1',
  'quorvel.battle.layout.auto.v1',
  'quorvel.editor.columns.v1',
  'quorvel.sheet.layout.v1',
] as const

export type SyncedPrefKey = (typeof SYNCED_PREF_KEYS)[number]

/** Key of the values on which the device and its user's account last agreed. */
export const LAST_SYNCED_PREFS_KEY = 'quorvel.prefs.cloud.v1'
