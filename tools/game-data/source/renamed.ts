import type { SheetFacts } from './datasheet.ts'

/** Datasheets that have been renamed in a newer book, with their former ids and names. */
const FORMERLY: Record<string, Record<string, string>> = {
  'aquilon-terminators-with-solarite-power-gauntlets': { 'aquilon-custodians': 'Aquilon Custodians' },
  'custodian-guard-sodality': { 'custodian-guard': 'Custodian Guard' },
  'custodian-guard-sodality-with-adrasite-spears': {
    'custodian-guard-with-adrasite-and-pyrithite-spears':
      'Custodian Guard with Adrasite and Pyrithite spears',
  },
  'death-company-marines': {
    'death-company-marines-with-bolt-rifles': 'Death Company Marines with Bolt Rifles',
  },
  'eradicator-squad-with-melta-rifles': { 'eradicator-squad': 'Eradicator Squad' },
  'gyrfalcon-jetbike-sodality': { 'agamatus-custodians': 'Agamatus Custodians' },
  'marneus-calgar': { 'marneus-calgar-in-armour-of-antilochus': 'Marneus Calgar in Armour of Antilochus' },
  'prosecutor-squad': { prosecutors: 'Prosecutors' },
  'rukkatrukk-squigbuggies': { 'rukkatrukk-squigbuggy': 'Rukkatrukk Squigbuggy' },
  'sagittarum-custodians-sodality': { 'sagittarum-custodians': 'Sagittarum Custodians' },
  sicaran: {
    'sicaran-arcus': 'Sicaran Arcus',
    'sicaran-battle-tank': 'Sicaran Battle Tank',
    'sicaran-omega': 'Sicaran Omega',
    'sicaran-punisher': 'Sicaran Punisher',
    'sicaran-venator': 'Sicaran Venator',
  },
  'venatari-with-verutum-lances': { 'venatari-custodians': 'Venatari Custodians' },
  'vigilator-squad': { vigilators: 'Vigilators' },
  'witchseeker-squad': { witchseekers: 'Witchseekers' },
}

/** Adds the old ids and names, under which saved lists can still find the datasheets. */
export function addFormerNames(sheets: SheetFacts[]): void {
  const ids = new Set(sheets.map(({ id }) => id))
  for (const sheet of sheets) {
    const former = Object.entries(FORMERLY[sheet.id] ?? {}).filter(([id]) => !ids.has(id))
    if (!former.length) continue
    sheet.legacyIds = former.map(([id]) => id)
    sheet.legacyNames = former.map(([, name]) => name)
  }
}

/** Army rules that have replaced others. Older cards still name the old ones. */
const ARMY_RULES: Record<string, string> = {
  'Oath of Moment': 'Combat Doctrines',
  'Templar Vows': 'Combat Doctrines',
}

export const currentArmyRule = (name: string): string => ARMY_RULES[name] ?? name

export function renameArmyRules(sheet: SheetFacts): void {
  sheet.ruleRefs = sheet.ruleRefs.map(currentArmyRule)
  for (const ability of sheet.abilities) ability.name = currentArmyRule(ability.name)
}
