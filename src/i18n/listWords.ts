/*
 * Supplies the words for writing an army list as text, and the tables for recognising them in
 * pasted lists. The writing side goes through a ListVoice: listVoice picks English or the language
 * of the game data, and labelled and listSizeName build on whichever voice they are given. Fixed
 * words come from LIST_WORDS, counts go through the plural rules of the language, and names of
 * units and gear are translated by the game content. Aliases and dispositions aren't used by the
 * voice.
 */
import { tg } from './content'
import { translatedGear } from './gearNames'
import { colonInLanguage, dataLanguage, type Lang, type PluralForms, pluralCategory } from './tr'

/**
 * English is left out because its words are the keys themselves and need no table.
 */
export type ListLang = Exclude<Lang, 'en'>

/** The languages that a pasted list may have, in the order in which they are tried. */
export const LIST_LANGS: readonly ListLang[] = ['de', 'fr', 'es', 'it', 'pl']

/**
 * Words that are printed with a number and so have plural forms instead of a single text.
 */
export type CountedListWord = 'points' | 'Detachment Points' | 'issues' | 'units'

/**
 * "points" and "units" have the same text for one as for more, so a count of 1 is written "1
 * points" and "1 units". The tests rely on this.
 */
const ENGLISH_COUNTS: Record<CountedListWord, PluralForms> = {
  points: { one: '{n} points', other: '{n} points' },
  'Detachment Points': { one: '{n} Detachment Point', other: '{n} Detachment Points' },
  issues: { one: '{n} issue', other: '{n} issues' },
  units: { one: '{n} units', other: '{n} units' },
}

/** The fixed words of list texts, by their English word. They are also used to read lists written by others. */
export const LIST_WORDS = {
  de: {
    Faction: 'Fraktion',
    Detachment: 'Kontingent',
    'Battle Size': 'Schlachtgröße',
    Total: 'Gesamt',
    Disposition: 'Aufstellung',
    'Battle Ready': 'Schlachtbereit',
    Warlord: 'Kriegsherr',
    Allied: 'Verbündet',
    Leads: 'Führt',
    Supports: 'Unterstützt',
    Enhancement: 'Verbesserung',
    Upgrade: 'Aufwertung',
    pts: 'Pkt.',
    Legal: 'Zulässig',
    'Built with Quorvel': 'Erstellt mit Quorvel',
    'Added In Battle': 'In der Schlacht hinzugefügt',
    'From {sources}': 'Von: {sources}',
    'Force Disposition': 'Truppenaufstellung',
    'Attached as': 'Angeschlossen als',
    Leader: 'Anführer',
    Support: 'Unterstützung',
    Bodyguard: 'Leibwache',
    Character: 'Charakter',
    Battleline: 'Kampflinie',
    CHARACTERS: 'CHARAKTERE',
    BATTLELINE: 'KAMPFLINIE',
    'DEDICATED TRANSPORTS': 'ANGESCHLOSSENE TRANSPORTER',
    FORTIFICATIONS: 'BEFESTIGUNGEN',
    'ALLIED UNITS': 'VERBÜNDETE EINHEITEN',
    'OTHER DATASHEETS': 'WEITERE DATENBLÄTTER',
    'ATTACHED UNITS': 'ANGESCHLOSSENE EINHEITEN',
    'Attached unit': 'Angeschlossene Einheit',
    'Combat Patrol': 'Kampfpatrouille',
    Incursion: 'Vorstoß',
    'Strike Force': 'Angriffsverband',
    Onslaught: 'Sturmangriff',
    points: { one: '{n} Punkt', other: '{n} Punkte' },
    'Detachment Points': { one: '{n} Kontingentpunkt', other: '{n} Kontingentpunkte' },
    issues: { one: '{n} Problem', other: '{n} Probleme' },
    units: { one: '{n} Einheit', other: '{n} Einheiten' },
  },
  fr: {
    Faction: 'Faction',
    Detachment: 'Détachement',
    'Battle Size': 'Format de bataille',
    Total: 'Total',
    Disposition: 'Disposition',
    'Battle Ready': 'Prêt au combat',
    Warlord: 'Seigneur de guerre',
    Allied: 'Allié',
    Leads: 'Mène',
    Supports: 'Soutient',
    Enhancement: 'Optimisation',
    Upgrade: 'Amélioration',
    pts: 'pts',
    Legal: 'Légale',
    'Built with Quorvel': 'Créé avec Quorvel',
    'Added In Battle': 'Ajoutées en bataille',
    'From {sources}': 'Source\u00a0: {sources}',
    'Force Disposition': 'Disposition de force',
    'Attached as': 'Rattaché en tant que',
    Leader: 'Leader',
    Support: 'Soutien',
    Bodyguard: 'Garde du corps',
    Character: 'Personnage',
    Battleline: 'Ligne de bataille',
    CHARACTERS: 'PERSONNAGES',
    BATTLELINE: 'LIGNE DE BATAILLE',
    'DEDICATED TRANSPORTS': 'TRANSPORTS ASSIGNÉS',
    FORTIFICATIONS: 'FORTIFICATIONS',
    'ALLIED UNITS': 'UNITÉS ALLIÉES',
    'OTHER DATASHEETS': 'AUTRES FICHES TECHNIQUES',
    'ATTACHED UNITS': 'UNITÉS RATTACHÉES',
    'Attached unit': 'Unité rattachée',
    'Combat Patrol': 'Patrouille',
    Incursion: 'Incursion',
    'Strike Force': 'Force de frappe',
    Onslaught: 'Assaut',
    points: { one: '{n} point', other: '{n} points' },
    'Detachment Points': { one: '{n} point de détachement', other: '{n} points de détachement' },
    issues: { one: '{n} problème', other: '{n} problèmes' },
    units: { one: '{n} unité', other: '{n} unités' },
  },
  es: {
    Faction: 'Facción',
    Detachment: 'Destacamento',
    'Battle Size': 'Tamaño de batalla',
    Total: 'Total',
    Disposition: 'Disposición',
    'Battle Ready': 'Listo para la batalla',
    Warlord: 'Señor de la guerra',
    Allied: 'Aliado',
    Leads: 'Lidera',
    Supports: 'Apoya',
    Enhancement: 'Mejora',
    Upgrade: 'Ampliación',
    pts: 'pts',
    Legal: 'Legal',
    'Built with Quorvel': 'Creado con Quorvel',
    'Added In Battle': 'Añadidas en batalla',
    'From {sources}': 'Origen: {sources}',
    'Force Disposition': 'Disposición de fuerzas',
    'Attached as': 'Adjunto como',
    Leader: 'Líder',
    Support: 'Apoyo',
    Bodyguard: 'Guardaespaldas',
    Character: 'Personaje',
    Battleline: 'Línea de batalla',
    CHARACTERS: 'PERSONAJES',
    BATTLELINE: 'LÍNEA DE BATALLA',
    'DEDICATED TRANSPORTS': 'TRANSPORTES ASIGNADOS',
    FORTIFICATIONS: 'FORTIFICACIONES',
    'ALLIED UNITS': 'UNIDADES ALIADAS',
    'OTHER DATASHEETS': 'OTRAS HOJAS DE DATOS',
    'ATTACHED UNITS': 'UNIDADES ADJUNTAS',
    'Attached unit': 'Unidad adjunta',
    'Combat Patrol': 'Patrulla de combate',
    Incursion: 'Incursión',
    'Strike Force': 'Fuerza de choque',
    Onslaught: 'Embestida',
    points: { one: '{n} punto', other: '{n} puntos' },
    'Detachment Points': { one: '{n} punto de destacamento', other: '{n} puntos de destacamento' },
    issues: { one: '{n} problema', other: '{n} problemas' },
    units: { one: '{n} unidad', other: '{n} unidades' },
  },
  it: {
    Faction: 'Fazione',
    Detachment: 'Distaccamento',
    'Battle Size': 'Dimensione della battaglia',
    Total: 'Totale',
    Disposition: 'Disposizione',
    'Battle Ready': 'Pronto per la battaglia',
    Warlord: 'Signore della guerra',
    Allied: 'Alleato',
    Leads: 'Guida',
    Supports: 'Supporta',
    Enhancement: 'Potenziamento',
    Upgrade: 'Miglioria',
    pts: 'pt',
    Legal: 'Legale',
    'Built with Quorvel': 'Creato con Quorvel',
    'Added In Battle': 'Aggiunte in battaglia',
    'From {sources}': 'Da {sources}',
    'Force Disposition': 'Disposizione della forza',
    'Attached as': 'Aggregato come',
    Leader: 'Leader',
    Support: 'Supporto',
    Bodyguard: 'Guardia del corpo',
    Character: 'Personaggio',
    Battleline: 'Linea di battaglia',
    CHARACTERS: 'PERSONAGGI',
    BATTLELINE: 'LINEA DI BATTAGLIA',
    'DEDICATED TRANSPORTS': 'TRASPORTI DEDICATI',
    FORTIFICATIONS: 'FORTIFICAZIONI',
    'ALLIED UNITS': 'UNITÀ ALLEATE',
    'OTHER DATASHEETS': 'ALTRE SCHEDE TECNICHE',
    'ATTACHED UNITS': 'UNITÀ AGGREGATE',
    'Attached unit': 'Unità aggregata',
    'Combat Patrol': 'Pattuglia da combattimento',
    Incursion: 'Incursione',
    'Strike Force': "Forza d'attacco",
    Onslaught: 'Assalto',
    points: { one: '{n} punto', other: '{n} punti' },
    'Detachment Points': { one: '{n} punto distaccamento', other: '{n} punti distaccamento' },
    issues: { one: '{n} problema', other: '{n} problemi' },
    units: { one: '{n} unità', other: '{n} unità' },
  },
  pl: {
    Faction: 'Frakcja',
    Detachment: 'Detachment',
    'Battle Size': 'Wielkość bitwy',
    Total: 'Suma',
    Disposition: 'Dyspozycja',
    'Battle Ready': 'Gotowa do bitwy',
    Warlord: 'Wódz',
    Allied: 'Sojusznicze',
    Leads: 'Prowadzi',
    Supports: 'Wspiera',
    Enhancement: 'Ulepszenie',
    Upgrade: 'Modernizacja',
    pts: 'pkt',
    Legal: 'Legalna',
    'Built with Quorvel': 'Stworzone w Quorvel',
    'Added In Battle': 'Dodane w bitwie',
    'From {sources}': 'Źródło: {sources}',
    'Force Disposition': 'Dyspozycja sił',
    'Attached as': 'Dołączona jako',
    Leader: 'Przywódca',
    Support: 'Wsparcie',
    Bodyguard: 'Ochrona',
    Character: 'Postać',
    Battleline: 'Linia bitewna',
    CHARACTERS: 'POSTACIE',
    BATTLELINE: 'LINIA BITEWNA',
    'DEDICATED TRANSPORTS': 'DEDYKOWANE TRANSPORTY',
    FORTIFICATIONS: 'FORTYFIKACJE',
    'ALLIED UNITS': 'JEDNOSTKI SOJUSZNICZE',
    'OTHER DATASHEETS': 'POZOSTAŁE KARTY',
    'ATTACHED UNITS': 'DOŁĄCZONE JEDNOSTKI',
    'Attached unit': 'Dołączona jednostka',
    'Combat Patrol': 'Patrol bojowy',
    Incursion: 'Wypad',
    'Strike Force': 'Siły uderzeniowe',
    Onslaught: 'Natarcie',
    points: { one: '{n} punkt', few: '{n} punkty', many: '{n} punktów', other: '{n} punktu' },
    'Detachment Points': { one: '{n} DP', other: '{n} DP' },
    issues: { one: '{n} problem', few: '{n} problemy', many: '{n} problemów', other: '{n} problemów' },
    units: { one: '{n} jednostka', few: '{n} jednostki', many: '{n} jednostek', other: '{n} jednostek' },
  },
} as const satisfies Record<ListLang, Record<string, string | PluralForms>>

/**
 * The German table defines which words exist, so a new word must be added there to become a valid
 * key. Keys are case-sensitive: "Character" and "CHARACTERS" are two words with their own
 * translations. The counted words are excluded because their values are plural forms, not strings.
 */
export type ListWord = Exclude<keyof (typeof LIST_WORDS)['de'], CountedListWord>

/**
 * "Detachment Points" is the one counted word that can have aliases. They are plain strings
 * without {n}, with singular and plural listed separately.
 */
type Aliases = Partial<Record<ListWord | 'Detachment Points', readonly string[]>>

/** Other words that pasted lists may use: "Optimierung" for "Verbesserung". The app never writes them. */
export const LIST_WORD_ALIASES: Partial<Record<ListLang, Aliases>> = {
  de: {
    Enhancement: ['Optimierung', 'Optimierungen', 'Verbesserungen'],
    Upgrade: ['Aufwertungen'],
    Bodyguard: ['Leibwächter'],
    CHARACTERS: ['CHARAKTERMODELLE'],
    BATTLELINE: ['LINIENTRUPPEN'],
    'DEDICATED TRANSPORTS': ['ZUGEORDNETE TRANSPORTER', 'TRANSPORTER'],
    Incursion: ['Aufmarsch', 'Überfall'],
    'Strike Force': ['Einsatzverband'],
    Onslaught: ['Großaufgebot'],
    'Detachment Points': ['Kontingentspunkt', 'Kontingentspunkte'],
  },
  fr: {
    Enhancement: ['Optimisations'],
    Upgrade: ['Améliorations'],
    Leader: ['Meneur'],
    Support: ['Appui'],
    Bodyguard: ['Gardes du Corps'],
    BATTLELINE: ['LIGNE'],
    'DEDICATED TRANSPORTS': ['TRANSPORT ASSIGNÉ'],
    'ATTACHED UNITS': ['UNITÉS ATTACHÉES'],
    'Attached unit': ['Unité attachée'],
    Onslaught: ['Offensive'],
  },
  es: {
    Enhancement: ['Mejoras'],
    Upgrade: ['Talento'],
    'DEDICATED TRANSPORTS': ['TRANSPORTE ASIGNADO', 'TRANSPORTES'],
    'Combat Patrol': ['Patrulla'],
    Onslaught: ['Conquista'],
  },
  it: {
    Enhancement: ['Migliorie', 'Potenziamenti'],
    'DEDICATED TRANSPORTS': ['TRASPORTO DEDICATO', 'TRASPORTI'],
    Onslaught: ['Offensiva'],
    'Detachment Points': ['punto di distaccamento', 'punti di distaccamento'],
  },
  pl: {
    Onslaught: ['Szturm'],
  },
}

/**
 * The dispositions whose names differ from the English ones. In a short list, they may be all that reveals its
 * language.
 */
export const LIST_DISPOSITIONS: Partial<Record<ListLang, readonly string[]>> = {
  de: ['Einnehmen und halten', 'Lösche den Feind aus', 'Auskundschaften', 'Prioritätsziele', 'Störangriff'],
  fr: ['Prendre et Tenir', 'Éliminez l’Adversaire', 'Atouts Prioritaires', 'Perturbation'],
  es: ['Ocupar y mantener', 'Purgar al enemigo', 'Reconocimiento', 'Activos prioritarios', 'Disrupción'],
  it: ['Conquista e Difendi', 'Annienta il nemico', 'Ricognizione', 'Risorse prioritarie', 'Intralcio'],
}

/**
 * Typed as plain strings so that `includes` accepts any size name, while `satisfies` still checks
 * that each one is a key of the word tables.
 */
const SIZES: readonly string[] = [
  'Combat Patrol',
  'Incursion',
  'Strike Force',
  'Onslaught',
] satisfies ListWord[]

/** The words and names with which a list text is written in one language. */
export interface ListVoice {
  /**
   * Needed besides the words because punctuation depends on the language too; see labelled.
   */
  lang: Lang
  /**
   * Takes the English word as its key, so callers are written the same way for every language.
   */
  word: (key: ListWord) => string
  /**
   * Returns the number together with its word, "3 Kontingentpunkte", since the form depends on the
   * number.
   */
  count: (key: CountedListWord, n: number) => string
  /**
   * For names from the game data, which aren't in the word tables.
   */
  name: (englishName: string) => string
  /**
   * Separate from `name` because gear may be a count or several pieces joined by "and", which are
   * translated one by one.
   */
  gear: (englishName: string) => string
}

function counted(lang: Lang, forms: PluralForms, n: number): string {
  // Not every word has a form for every category. Polish puts 3 into "few", which "Detachment
  // Points" lacks, so `other` gives "3 DP"; "points" does have it, and 22 gives "22 punkty". The
  // number is inserted without thousands separators: "2000 points".
  return (forms[pluralCategory(lang, n)] ?? forms.other ?? '').replace('{n}', String(n))
}

/**
 * One shared object is enough, as it holds no state and doesn't depend on the current language.
 */
const ENGLISH: ListVoice = {
  lang: 'en',
  // The keys are the English words, so there is nothing to look up.
  word: (key) => key,
  count: (key, n) => counted('en', ENGLISH_COUNTS[key], n),
  // Names skip tg here, so an English list stays English even while the game data is in another
  // language.
  name: (englishName) => englishName,
  gear: (englishName) => englishName,
}

/** The words and names for writing an army list as text, in English or in the language of the game data. */
export function listVoice(localized = false): ListVoice {
  // Read once per call, so the words of a voice stay in this language. Names and gear are looked
  // up when they are asked for, so get a new voice after the language changes instead of keeping
  // an old one.
  const lang = dataLanguage()
  // English is the default, and a caller has to ask for the local language. Past this line `lang`
  // can't be English, which is what allows it to index LIST_WORDS.
  if (!localized || lang === 'en') return ENGLISH
  const words = LIST_WORDS[lang]
  return {
    lang,
    // Returns the table's own word without consulting the installed catalog, so fixed words are
    // available even when no translations are loaded.
    word: (key) => words[key],
    // Uses the same table as `word`, but its entries for these keys are plural forms.
    count: (key, n) => counted(lang, words[key], n),
    name: tg,
    gear: translatedGear,
  }
}

export function labelled(voice: ListVoice, key: ListWord): string {
  return voice.word(key) + colonInLanguage(voice.lang)
}

export function listSizeName(voice: ListVoice, size: string): string {
  // The four standard sizes have fixed words in the tables. Another size, such as "King of the
  // Colosseum", is treated as a name from the game data, which the English voice returns
  // unchanged. The cast holds because SIZES contains nothing but word keys.
  return SIZES.includes(size) ? voice.word(size as ListWord) : voice.name(size)
}
