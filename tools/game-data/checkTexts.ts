// Checks the rules texts: `npx tsx tools/game-data/checkTexts.ts [SOURCES] [FOLDER[,FOLDER]]`. Without SOURCES, the
// texts aren't compared with their sources. Prints findings; exits with 1 if there are any.
import fs from 'node:fs'
import path from 'node:path'
import { builtinFactions, printedBooks } from './books'
import { parseFolderNames } from './checkedTexts'
import { printedTexts } from './printedTexts'
import { fold } from './source/names'
import { readSourceTexts, type SourceText, type TextPlace, wantedTexts } from './textSources'
import { type RulesTexts, readRulesTexts, readStratagem, type TextEntry } from './texts'

export interface TextFinding {
  where: string
  fault: string
}

// ---- Checks of a text by itself ----

const UNIT_WORDS =
  'Infantry|Vehicles?|Monsters?|Characters?|Walkers?|Mounted|Battleline|Psykers?|Beasts?|Swarm|Titanic|Epic Heroe?s?|Transports?'

const FORM_FAULTS: [RegExp, string][] = [
  [/[“”’‘]/, 'curly quotes: write straight ones'],
  [/[–—−■▪]/, 'a dash or square: write "-" or "• "'],
  [/\{[0-9a-f]{12}\}/, 'a text key was left open'],
  [/\[[^\]]*[a-z][^\]]*\]/, 'weapon keywords in square brackets are written in capitals'],
  [/\], ?\[/, 'join weapon keywords by " and ", not by a comma'],
  [/\d+ "|\d+ ?inch/, 'the inch mark follows the digits (6")'],
  [/\breroll/i, 'write "re-roll"'],
  [/\bis leading\b(?! has a)/, 'write "leads a unit": nothing reads "is leading"'],
  [/\beach battle round\b/, 'write "the battle round"'],
  [
    /\b(?:a Hit roll of 1|a Wound roll of 1|all Hit rolls of 1|Hit rolls and Wound rolls of 1)\b/,
    're-roll form',
  ],
  [/\+\d to Hit rolls? and \+\d to Wound/, 'two sentences for +N to Hit and to Wound rolls'],
  [
    new RegExp(`\\b(?:${UNIT_WORDS}) (?:units?|models?)\\b(?! add 1| in its unit)`),
    'keywords are written in capitals',
  ],
  [/^(?!\d\+$).*[^.:!?)"\]]$/, 'ends without a full stop'],
  [/[a-z]\.[A-Z]/, 'a full stop without a blank after it'],
  [/ {2}|\t/, 'doubled blank'],
  [
    /\((?!excluding |Aura|Psychic|double|triple|any |[A-Z]|\d|up to|including |to |Warp|see )/,
    'round brackets only where a form has them',
  ],
]

export function textFormatFaults(entry: TextEntry): string[] {
  if (entry.json?.omit) return []
  const faults = FORM_FAULTS.filter(([pattern]) => pattern.test(entry.text)).map(([pattern, fault]) => {
    return `${fault}: "${pattern.exec(entry.text)![0]}"`
  })
  const open = (sign: string) => entry.text.split(sign).length
  if (open('(') !== open(')') || open('[') !== open(']')) faults.push('a bracket is not closed')
  if (entry.kind === 'ability' && /\bOnce per battle\b[^.]*\.\s+(?:Until|For the rest)/.test(entry.text)) {
    faults.push('the effect of a "Once per battle" stands in a sentence of its own: it would always be on')
  }
  if (
    entry.kind === 'ability' &&
    /^(?:Swap|Give|Up to \d|For every \d|Any number of models)/m.test(entry.text)
  ) {
    faults.push('begins like a building instruction')
  }
  return faults
}

// ---- Comparison with the text's source ----

/**
 * The fixed phrases that the app's rules code parses. They don't count as copied from a source, since everybody who
 * writes such rules uses them.
 */
const FIXED_PHRASES = [
  /\bthe Feel No Pain \d\+ ability against [^.]+/g,
  /\bwhile this model leads a(?:n [A-Z]\S+| [A-Z]\S+)* ?unit,?/gi,
  /\b(?:models in |each model in )?(?:this|that|your|the bearer's|the equipped model's) unit (?:has|have|can)\b/gi,
  /\bmodels in (?:this|that|your|the bearer's|the equipped model's) unit\b/gi,
  /\b(?:add|subtract) \d+"? (?:to|from) the (?:[\w ]+) (?:characteristics?|rolls?)(?: of)?/gi,
  /\bthe (?:[A-Z]\w+ )+characteristics? of (?:melee weapons|ranged weapons|weapons|models|this|that|the)\b/g,
  /\b(?:improve|worsen)(?:ed)? (?:the [\w ]+ characteristics? of|by \d)/gi,
  /\bweapons equipped by (?:models in )?\b/gi,
  /\bre-roll (?:the )?(?:hit|wound|damage|charge|advance)[\w ]* rolls?\b/gi,
  /\b(?:hit|wound|damage|charge|advance|saving) (?:rolls?|throws?)\b/gi,
  /\b(?:until|at) the (?:end|start) of (?:[\w', ]{0,40}? )?(?:phases?|turns?|rounds?|battle|step)\b/gi,
  /\b(?:[A-Z][\w'-]*,? (?:(?:or|and|with|of|in|the) )?){3,}/g,
  /\bto shoot or fight\b/gi,
  /\bbeing led by an? [A-Z -]+ model\b/g,
  /\bthis (?:unit|model) can use this ability\. If it does\b/gi,
  /\bif your army includes one or more units with this ability\b/g,
  /\bA unit cannot have both [^.]+ joined to it\b/g,
  /\bNo unit can have more than one [^.]+/g,
  /\bYour army cannot include (?:more than one|both) [^.]+/g,
  /\beach time an attack targets (?:this|your) (?:unit|model), if that attack's/gi,
  /\bselect two [A-Z][^.]+ abilities\b/g,
  /\bThis unit can join one [^.]+/g,
  /\bIf an? (?:[\w' ]+ )?model from your army can be attached to an? [^,]+, it can instead be attached to this unit\b/g,
  /\bcan have up to two Leader units attached\b/g,
  /\bfor each [^.]+ you can include one [^.]+ that does not count towards the number of [^.]+/gi,
  /\b(?:can|cannot) transport\b/g,
  /\bcan ignore any or all modifiers to (?:its|their)\b/g,
  /\bthe Waaagh! is active(?: for (?:this|that) unit)?/g,
  /\bif (?:that|this|the bearer's) unit is (?:below its Starting Strength|Below Half-strength)/g,
  /\beach objective marker that you control\b/g,
  /\bhas a [A-Z][\w ]+ characteristic of \d\+?/g,
  /\broll a D6 for each model in this unit\b/gi,
  /\bOn a \d(?:-\d|\+)?\b/gi,
  /\beach time a model in (?:this|that) unit makes an? (?:ranged |melee )?attack\b/gi,
  /\b(?:in|at the start of|at the end of) (?:the|your|your opponent's|each player's) [A-Z]\w+ phase\b/g,
  /\b(?:in|at the end of) (?:the|your) Reinforcements step of [\w ]+ Movement phases?\b/gi,
  /\bwithin your army's [A-Z]\w+ of [A-Z]\w+\b/g,
  /\bregains up to \S+ lost wounds\b/gi,
  /\bas close as possible to\b/gi,
  /\bmust take a Battle-shock test\b/gi,
  /\bwithin range of your [\w ]+ objective markers?\b/gi,
  /\b(?:is|are) on the battlefield\b/gi,
  /\b(?:unless|if) the attacking model is\b/gi,
  /\bthe Benefit of Cover\b/gi,
  /^[A-Z][^.]*? (?:model|unit)(?: with [^.]*?)? only(?: \([^)]*\))?\./g,
  /\(excluding [^)]*\)/g,
  /\bwithin \d+"(?: horizontally)?(?: of)?\b/gi,
  /\b(?:you gain|costs?) \d+ ?CP\b/g,
  /\bsuffers \S+ mortal wounds?\b/gi,
  /\bset up (?:on the battlefield|more than \d+")/gi,
  /\bmore than \d+" (?:horizontally )?from all enemy (?:units|models)\b/gi,
  /\bdisembarked from a TRANSPORT(?: this turn)?/gi,
  /\b(?:in|at the start of|at the end of) (?:your|your opponent's|the) (?:[A-Z]\w+ )?(?:phase|turn)\b/gi,
  /\bonce per (?:battle round|battle|turn|phase)\b/gi,
  /\b(?:any one of these units|units? from your army|enemy units?|friendly)\b/gi,
  /\bwithin (?:range of (?:an|one or more) objective markers?|Engagement Range of)\b/gi,
  /\b(?:an? )?\d\+ invulnerable save\b/gi,
  /\bFeel No Pain \d\+(?: ability)?/gi,
  /\b(?:any or all )?modifiers to the\b/gi,
  /\bthe declare battle formations step\b/gi,
  /\bhas (?:one|\d+-\d+|\d+) wounds? remaining\b/gi,
  /\bstrategic reserves\b/gi,
  /\b(?:a )?(?:normal|advance|fall back|charge) move\b/gi,
  /\[[A-Z0-9 +-]+\]/g,
]

const RUN = 8

function runs(text: string): string[][] {
  return text
    .split('|')
    .map(
      (part) =>
        part
          .toLowerCase()
          .replace(/[’‘]/g, "'")
          .match(/[a-z0-9']+/g) ?? [],
    )
    .filter((words) => words.length >= RUN)
}

const shingles = (words: string[]) => words.slice(RUN - 1).map((_, at) => words.slice(at, at + RUN).join(' '))

/** Every run of words in the sources that is long enough to count as copied. */
export const wordSequencesInSources = (wordings: string[]): Set<string> =>
  new Set(wordings.flatMap((wording) => runs(wording.replace(/\\n|\n/g, '|')).flatMap(shingles)))

export function copiedWordSequence(text: string, known: Set<string>): string | undefined {
  // Leave out a stratagem's time and target, whose wording is fixed.
  const said = text.replace(/^(?:when|target): .*$/gm, '')
  const free = FIXED_PHRASES.reduce((rest, form) => rest.replace(form, ' | '), said.replace(/[|\n]/g, ' | '))
  return runs(free)
    .flatMap(shingles)
    .find((run) => known.has(run))
}

const NUMBER_WORDS = ['zero', 'one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten']
const MULTIPLIER_WORDS: Record<string, string> = {
  once: '1',
  twice: '2',
  double: '2',
  triple: '3',
  halve: '2',
  half: '2',
}

/** The values in a text: inches, dice and rolls as written, other numbers from 2 up as digits. */
export function valuesInText(text: string): Set<string> {
  const values = new Set<string>()
  const rest = text
    .replace(/\(\d+(?:\.\d+)+\)/g, ' ')
    .replace(/[””]/g, '"')
    .replace(/\d+"|\d*D[36](?:\+\d+)?|\d\+/g, (value) => {
      values.add(value.replace(/^1D/, 'D'))
      return ' '
    })
  for (const [word] of rest.toLowerCase().matchAll(/[a-z]+|\d+/g)) {
    const value = /^\d/.test(word) ? word : (MULTIPLIER_WORDS[word] ?? String(NUMBER_WORDS.indexOf(word)))
    if (Number(value) > 1) values.add(value)
  }
  return values
}

/**
 * Numbers that the source writes in digits and our text doesn't have in any form. The source's number words are
 * ignored: they are often just style.
 */
export function lostValues(source: string, text: string): string[] {
  const ours = valuesInText(text)
  const bare = new Set([...ours].flatMap((value) => value.match(/\d+/g) ?? []))
  const digits = source
    .replace(/,? instead of (?:only )?(?:on )?an? (?:unmodified )?6\b/gi, '')
    .replace(/\b(?:Example|Designer’s Note|Designer's Note):.*$/i, '')
    .replace(/\b[a-z]+\b/g, ' ')
  return [...valuesInText(digits)].filter(
    (value) => !ours.has(value) && !(/^\d+$/.test(value) && bare.has(value)),
  )
}

interface Accepted {
  text: string
  value: string
  reason: string
}

const whole = (entry: TextEntry) => `${entry.names.join('; ')}\n${entry.text}`

export function checkAgainstSources(
  texts: RulesTexts,
  sources: SourceText[],
  printed: SourceText[],
  accepted: Accepted[],
): TextFinding[] {
  const findings: TextFinding[] = []
  const known = wordSequencesInSources([...sources, ...printed].map(({ wording }) => wording))
  for (const entry of texts.entries) {
    // Don't look for copied words in a transport's capacity: a list of keywords and numbers can't be worded
    // differently.
    const run = entry.names[0] === 'Transport' ? undefined : copiedWordSequence(entry.text, known)
    if (run) findings.push({ where: place(entry), fault: `shares a run of words with a source: "${run}"` })
  }
  const open = new Set(accepted)
  const seen = new Set<string>()
  // Identifies a rules text, whatever its wording.
  const keyOf = (each: TextPlace) =>
    JSON.stringify([each.faction, each.kind, fold(each.owner), fold(each.name)])
  const carded = new Set(printed.flatMap((text) => text.places.map(keyOf)))
  const older = sources.map((text) => ({
    ...text,
    places: text.places.filter((each) => !carded.has(keyOf(each))),
  }))
  for (const { wording, places, names } of wantedTexts(older)) {
    const found = new Set<TextEntry>()
    for (const each of places) {
      const entry = texts.entryFor(each)
      if (entry && !entry.json?.omit) found.add(entry)
    }
    if (new Set([...found].map((entry) => entry.text)).size > 1) {
      const where = [...found].map(place).join(', ')
      findings.push({ where, fault: `one rule in several wordings (${names.join('; ')})` })
    }
    for (const entry of found) {
      for (const value of lostValues(wording, whole(entry))) {
        const excuse = accepted.find((each) => entry.names.includes(each.text) && each.value === value)
        if (excuse) open.delete(excuse)
        else if (!seen.has(`${place(entry)}${value}`)) {
          seen.add(`${place(entry)}${value}`)
          findings.push({ where: place(entry), fault: `the source has ${value}, the text has not` })
        }
      }
    }
  }
  for (const each of open)
    findings.push({ where: 'accepted.json', fault: `no longer needed: ${each.text} ${each.value}` })
  return findings
}

const place = (entry: TextEntry) => `${entry.file}:${entry.line} ${entry.names[0]}`

export function checkTextFormats(texts: RulesTexts): TextFinding[] {
  const findings = texts.entries.flatMap((entry) =>
    textFormatFaults(entry).map((fault) => ({ where: place(entry), fault })),
  )
  const keys = new Map<string, TextEntry>()
  for (const entry of texts.entries) {
    if (entry.kind === 'stratagem') {
      try {
        readStratagem(entry, entry.owners[0] ?? '', entry.folder)
      } catch (error) {
        findings.push({ where: place(entry), fault: (error as Error).message })
      }
    }
    for (const name of entry.names) {
      for (const owner of entry.owners.length ? entry.owners : ['']) {
        const key = `${entry.file}|${name}|${owner}`.toLowerCase()
        const twin = keys.get(key)
        // Don't report two texts with several names each: a datasheet may have only some of these rules.
        if (twin && twin !== entry && (twin.names.length === 1 || entry.names.length === 1))
          findings.push({ where: place(entry), fault: `stands already at line ${twin.line}` })
        keys.set(key, entry)
      }
    }
  }
  return findings
}

if (process.argv[1] === import.meta.filename) {
  const dir = path.join(import.meta.dirname, 'texts')
  const [sourceDir, where] = process.argv.slice(2)
  const texts = readRulesTexts(dir)
  const accepted = JSON.parse(fs.readFileSync(path.join(dir, 'accepted.json'), 'utf8')) as Accepted[]
  const folders = where ? parseFolderNames(where, dir) : undefined
  const printed = sourceDir ? printedTexts(builtinFactions(), printedBooks(sourceDir)) : []
  // Older wordings of the rules, to which `accepted.json` refers. Some copies of the printed cards come without them.
  const older = sourceDir && fs.existsSync(path.join(sourceDir, 'texts')) ? readSourceTexts(sourceDir) : []
  const findings = [
    ...checkTextFormats(texts),
    ...checkAgainstSources(texts, older, printed, older.length ? accepted : []),
  ].filter((finding) => !folders || folders.some((folder) => finding.where.startsWith(`${folder}/`)))
  for (const { where: at, fault } of findings) console.log(`${at}: ${fault}`)
  console.log(`${texts.entries.length} texts, ${findings.length} findings`)
  process.exitCode = findings.length ? 1 : 0
}
