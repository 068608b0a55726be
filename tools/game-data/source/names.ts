// Keys by which names can be compared although the sources spell them differently.

const MISSPELT: Record<string, string> = {
  Absolver: 'Absolvor',
  Adamantite: 'Adamantine',
  Agonizer: 'Agoniser',
  Aqullon: 'Aquilon',
  Astareus: 'Astraeus',
  Atttached: 'Attached',
  Beastial: 'Bestial',
  'Berserker Frenzy': 'Berzerker Frenzy',
  'Beserk Fury': 'Berserk Fury',
  'Boost-blasta': 'Boosta-blasta',
  Burrowers: 'Burrower',
  Camoflage: 'Camouflage',
  Channeler: 'Channeller',
  "Chirugeon's": "Chirurgeon's",
  "Commisar's": "Commissar's",
  Conflagaration: 'Conflagration',
  Craftmanship: 'Craftsmanship',
  'Damned Legionaires': 'Damned Legionnaires',
  Defkilla: 'Deffkilla',
  Dessication: 'Desiccation',
  Distendible: 'Distensible',
  'Eldrad Ultran': 'Eldrad Ulthran',
  Emnity: 'Enmity',
  Ferrios: 'Feirros',
  Foesight: 'Foresight',
  'Genestealers claws': 'Genestealer claws',
  Ghazgkull: 'Ghazghkull',
  Heliarch: 'Helliarch',
  'Heavy flamer 1': 'Heavy flamer',
  Hellspear: 'Helspear',
  Honor: 'Honour',
  'Hyper Adaptions': 'Hyper-adaptations',
  'Icarus autocannons': 'Twin Icarus autocannon',
  Imperitives: 'Imperatives',
  Invunerable: 'Invulnerable',
  Ironkyn: 'Ironkin',
  'Maco-scalpel': 'Macro-scalpel',
  Malceptor: 'Maleceptor',
  'Nuncio-acquila': 'Nuncio-aquila',
  Overwhelmlng: 'Overwhelming',
  Palas: 'Pallas',
  POSSESION: 'POSSESSION',
  Pyschic: 'Psychic',
  Rejuvenant: 'Rejuvenat',
  'Rites of Possession': 'Rite of Possession',
  Savior: 'Saviour',
  Toxinjecter: 'Toxinjector',
  Turrent: 'Turret',
  VOIDDRAGON: 'VOID DRAGON',
  Vitruous: 'Virtuous',
  WInd: 'Wind',
  "Zealot's Vindicator": "Zealot's vindictor",
  "Zealot's vindicator": "Zealot's vindictor",
  focussed: 'focused',
  phophor: 'phosphor',
}

const WRONG = new RegExp(`\\b(${Object.keys(MISSPELT).join('|')})\\b`, 'g')

/** Writes a name with the characters and spelling that cards use. */
export const normalizedSpelling = (text: string): string =>
  text
    .replace(/[’‘`´]/g, "'")
    .replace(WRONG, (wrong) => MISSPELT[wrong]!)
    .replace(/[\u2010\u2011]/g, '-')
    .replace(/\b([Aa])rmor(ed)?\b/g, '$1rmour$2')
    .replace(/\bDefense\b/g, 'Defence')
    .replace(/\s+/g, ' ')
    .trim()

const unaccented = (text: string) => text.normalize('NFKD').replace(/[\u0300-\u036f]/g, '')

export const fold = (text: string): string =>
  unaccented(text)
    .toLowerCase()
    .replace(/\[legends\]|\(codex\)/g, '')
    .replace(/&/g, 'and')
    .replace(/\barmor\b/g, 'armour')
    .replace(/\bdefense\b/g, 'defence')
    .replace(/[^a-z0-9]+/g, '')

export const foldPlural = (text: string): string => fold(text).replace(/s$/, '')

export const slug = (text: string): string =>
  unaccented(withoutLegends(text))
    .toLowerCase()
    .replace(/['’‘`]/g, '')
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')

export const withoutLegends = (text: string): string => text.replace(/\s*\[legends\]/gi, '').trim()

/** A key that is the same for all spellings of a weapon and for all its profiles. */
export const weaponKey = (name: string): string =>
  name
    .replace(/^➤\s*/, '')
    .replace(/\s+[–-]\s+.*$/, '')
    .toLowerCase()
    .replace(/’/g, "'")
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/s$/, '')

const SMALL = /\b(A|An|And|As|At|By|For|From|In|Of|On|Or|The|To|With)\b/g

/** Corrects the capitals of the points document, which capitalises every word, even after an apostrophe. */
export function printedTitle(title: string): string {
  const text = normalizedSpelling(title).replace(/'S\b/g, "'s")
  return text.replace(SMALL, (word, _, at: number) => (at === 0 ? word : word.toLowerCase()))
}

export const listed = (names: string[]): string =>
  names.length < 2 ? (names[0] ?? '') : `${names.slice(0, -1).join(', ')} and ${names.at(-1)}`

/** The words by which restrictions, names and keywords are compared, without case and plurals. */
export const wordsOf = (text: string): string[] =>
  text
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter(Boolean)
    .map((word) => (word.length > 3 ? word.replace(/s$/, '') : word))

/** A key that is the same for "Ordo Xenos, Alien Hunters" and "Alien Hunters (Ordo Xenos)". */
export const wordKey = (text: string): string => wordsOf(text).sort().join(' ')

/** Core abilities that another rule can give. */
export const CORE_ABILITY_PATTERN = String.raw`(?:Stealth|Fights First|Deep Strike|Infiltrators|Lone Operative(?: \d+")?|Scouts \d+"|Feel No Pain \d\+|Deadly Demise \w+|Firing Deck \d+)`

/** Rules that players know by name, so they need no text. */
export const CORE_RULES_PATTERN =
  /^(?:Leader|Support|Feel No Pain.*|Deadly Demise.*|Deep Strike|Lone Operative.*|Fights First|Infiltrators|Scouts.*|Firing Deck.*|Stealth|Devastating Wounds|Sustained Hits|Ignores Cover|Lethal Hits|Assault|Blast|Lance|Twin-linked|Anti|Precision|Hazardous|Heavy|Torrent|Rapid Fire|Melta)$/i
