/*
 * Turns a datasheet's attachment rules into clause objects that other code can test. A structured
 * field on the datasheet comes first; without it, ability descriptions are matched against
 * sentence patterns, and the first ability that yields a clause supplies the whole result. Join
 * and proxy clauses go through a memo, while leader caps and allowances are built on each call.
 * The functions at the end combine clauses with roster and faction data to tell whether a unit can
 * attach, counts as Support or gains further targets.
 */
import { norm } from '@/basics/names'
import type {
  AttachAllowance,
  AttachExtension,
  AttachJoin,
  AttachProxy,
  Datasheet,
  DatasheetAbility,
  LeaderCap,
} from '@/w40k/data/records'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import { memoByRecord } from '../../memo'
import type { Roster, RosterUnit } from '../../records'

/** An allowance that always has `maxOthers`: `Infinity` if there is no limit. */
export type AttachAllowanceWithMax = AttachAllowance & { maxOthers: number }

/**
 * Lazy, so a capture ends at the first place where the rest of the pattern fits. Full stops and
 * commas are left out, which keeps a capture from running into the next sentence.
 */
const WORDS = "[A-Za-z'\\- ]+?"
const WORDS_CURLY = "[A-Za-z'’\\- ]+?"
const SEPARATOR = /\s*,\s*|\s+or\s+/i
/**
 * Needs a space before the word: "Captain models" becomes "Captain", but a bare "unit" stays, and
 * readJoin relies on that to recognise "any unit".
 */
const UNIT_WORD = /\s+(?:model|unit)s?$/i

const form = (source: string) => new RegExp(source, 'i')
/**
 * The patterns contain single literal spaces, so a line break inside a sentence would otherwise
 * stop them from matching.
 */
const oneLine = (text: string) => text.replace(/\s+/g, ' ')

function captured(text: string, pattern: RegExp): string | undefined {
  return pattern.exec(text)?.[1]?.trim() || undefined
}

function firstClause<T>(
  abilities: readonly DatasheetAbility[] | undefined,
  read: (text: string) => T | undefined,
): T | undefined {
  for (const ability of abilities ?? []) {
    const clause = read(ability.description ?? '')
    if (clause) return clause
  }
  return undefined
}

const TWO_LEADERS = /\btwo Leader units?\b/i
const ONE_WITH_KEYWORD = form(`no more than one of them is an? (${WORDS}) unit`)
const NEEDS_KEYWORD = form(`provided one of them is an? (${WORDS}) unit`)
const STARTING_STRENGTH = /Starting Strength of (\d+)/i

function readLeaderCap(text: string): LeaderCap | undefined {
  if (!TWO_LEADERS.test(text)) return undefined
  const maxOneWithKeyword = captured(text, ONE_WITH_KEYWORD)
  const requiresKeyword = captured(text, NEEDS_KEYWORD)
  const strength = STARTING_STRENGTH.exec(text)?.[1]
  // Spreading undefined or false adds no key, so a condition that the text doesn't mention is
  // absent from the cap. "Starting Strength of 10" gives minModels 10.
  return {
    max: 2,
    ...(maxOneWithKeyword && { maxOneWithKeyword }),
    ...(requiresKeyword && { requiresKeyword }),
    ...(/\bnot duplicates\b/i.test(text) && { noDuplicates: true }),
    ...(strength && { minModels: Number(strength) }),
  }
}

/** How many Leader units can be attached to a bodyguard. */
export function leaderCapOf(datasheet: Datasheet | undefined): LeaderCap {
  if (datasheet?.leaderCap) return { ...datasheet.leaderCap }
  return firstClause(datasheet?.abilities, readLeaderCap) ?? { max: 1 }
}

const JOIN_ONE = /\b(can|must) join one\b/i
const COUNTS_AS_PART = /counts as part of/i
/**
 * Captures who is already there: "even if one CAPTAIN unit has already been attached" gives "one
 * CAPTAIN unit".
 */
const EVEN_IF = /\beven if\s+([^.;]*?)\s+(?:has|have|is|are)(?:\s+already)?(?:\s+been)?\s+attached\b/i
const MORE_THAN_ONE = form(
  `(?:no unit can have|cannot have|can never have|can never include|cannot include|never include) more than one (${WORDS_CURLY}) (?:model|unit)s?\\b`,
)
const HAVE_TWO = form(`cannot have two (${WORDS_CURLY}) attached`)

/**
 * Who may already be attached: "Captain" and "Lieutenant" for "a Captain or Lieutenant". Empty for "another Leader",
 * which means anybody.
 */
function subjectAlternatives(subject: string): string[] {
  const pieces = subject
    .trim()
    .replace(/^(?:one or more|one|an|a|another|any)\s+/i, '')
    .replace(/^other\s+/i, '')
    .replace(UNIT_WORD, '')
    .split(SEPARATOR)
    .map((piece) =>
      piece
        .trim()
        .replace(/^(?:one|an|a|another|any|other)\s+/i, '')
        .replace(UNIT_WORD, '')
        .trim(),
    )
    .filter(Boolean)
  // One general word such as "Leader" among the alternatives lifts the restriction for the whole
  // list.
  return pieces.some((piece) => /^(?:leader|character)s?$/i.test(piece)) ? [] : pieces
}

function readAllowance(description: string): AttachAllowanceWithMax | undefined {
  const text = oneLine(description)
  const joins = JOIN_ONE.test(text) && COUNTS_AS_PART.test(text)
  const subject = EVEN_IF.exec(text)?.[1]
  if (!joins && subject === undefined) return undefined
  const uniqueName = captured(text, MORE_THAN_ONE) ?? captured(text, HAVE_TWO)
  // "even if one CAPTAIN unit has already been attached" gives alongside ["CAPTAIN"] and maxOthers
  // 1. "One or more", or a join rule without an "even if" part, sets no limit.
  return {
    ...(joins && { joins }),
    alongside: subject === undefined ? [] : subjectAlternatives(subject),
    maxOthers: subject === undefined || /\bone or more\b/i.test(subject) ? Number.POSITIVE_INFINITY : 1,
    ...(/more than one of the same Leader/i.test(text) && { noDuplicates: true }),
    ...(uniqueName && { uniqueName }),
  }
}

/** The rule that lets a unit be attached beside others without using up one of the bodyguard's places. */
export function attachAllowanceOf(datasheet: Datasheet | undefined): AttachAllowanceWithMax | undefined {
  const field = datasheet?.attachAllowance
  if (field) {
    // Here a missing maxOthers means no limit, whereas a parsed "even if" sentence defaults to 1.
    // The array is copied so that callers don't get the record's own.
    return {
      ...field,
      alongside: [...(field.alongside ?? [])],
      maxOthers: field.maxOthers ?? Number.POSITIVE_INFINITY,
    }
  }
  return firstClause(datasheet?.abilities, readAllowance)
}

// The sentence may go on after the leader ("…, and then counts as part of it").
const LED_BY = form(`being led by an? (${WORDS_CURLY})(?:\\s+models?)?\\s*(?:,.*)?$`)
const EXCLUSIVE_PAIR = form(
  `cannot have both an? (${WORDS_CURLY}) and an? (${WORDS_CURLY}) (?:unit|model)s? joined`,
)

function readJoin(description: string): AttachJoin | undefined {
  const text = oneLine(description)
  const join = JOIN_ONE.exec(text)
  if (!join || !COUNTS_AS_PART.test(text)) return undefined
  // Only the rest of the joining sentence names the target. For "join one INFANTRY unit from your
  // army that is being led by a TECHMARINE model, and then…", ledBy becomes "TECHMARINE". That
  // part is then cut off, so that the leader can't end up in the target, which becomes "INFANTRY".
  let rest = text.slice(join.index + join[0].length).split(/[.;(]/)[0] ?? ''
  const led = LED_BY.exec(rest)
  const ledBy = led?.[1]?.trim()
  if (led && ledBy) rest = rest.slice(0, led.index)
  const target = rest
    .replace(/\s+from your army.*$/i, '')
    .trim()
    .replace(/^(?:one|an|a|any|other)\s+/i, '')
    .replace(UNIT_WORD, '')
    .trim()
  // This wording points to a list elsewhere instead of naming a unit, so the ability gives no
  // clause and the next one is tried.
  if (/\bunits below\b/i.test(target)) return undefined
  // Empty targets stand for any unit; joinTargetOk then refuses one that is itself attached to
  // another.
  const targets = /^(?:model|unit)s?$/i.test(target)
    ? []
    : target
        .split(SEPARATOR)
        .map((piece) => piece.replace(UNIT_WORD, '').trim())
        .filter(Boolean)
  if (!targets.length && !ledBy) return undefined
  const pair = EXCLUSIVE_PAIR.exec(text)
  return {
    targets,
    ...(ledBy && { ledBy }),
    ...(join[1]?.toLowerCase() === 'must' && { mandatory: true }),
    ...(pair?.[1] && pair[2] && { exclusivePair: [pair[1].trim(), pair[2].trim()] }),
  }
}

function parseJoinClause(datasheet: Datasheet): AttachJoin | undefined {
  const field = datasheet.attachJoin
  if (!field) return firstClause(datasheet.abilities, readJoin)
  return {
    ...field,
    targets: [...(field.targets ?? [])],
    ...(field.exclusivePair && { exclusivePair: [...field.exclusivePair] }),
  }
}

const TO_THIS_UNIT =
  /\battach(?:ed)? to this unit (?:instead|as well)\b|\b(?:also|instead) be attached to this unit\b/i
/**
 * In "If a Captain model from your army can be attached to an Intercessor Squad unit, it can also
 * be attached to this unit", this captures "Intercessor Squad" and PROXY_SUBJECT captures
 * "Captain".
 */
const PROXY_OF = form(
  `attach(?:ed)? to (?:(?:an?|the)\\s+)?(${WORDS})(?:\\s+unit)?[,.]? (?:it )?(?:can|may) (?:also |instead )?(?:be )?attach(?:ed)? to this unit`,
)
const PROXY_SUBJECT = form(`(?:^|\\. )(?:If )?an? (${WORDS}) (?:model|unit)?\\s*from your army`)
const PROXY_EXCLUDING = /excluding ([A-Za-z ]+)\)/i
const ANYONE = /^(?:character|model|unit|leader|epic hero)s?$/i

const alternatives = (text: string) =>
  text
    .split(SEPARATOR)
    .map((piece) =>
      piece
        .trim()
        .replace(/^(?:an|a|the)\s+/i, '')
        .replace(UNIT_WORD, '')
        .trim(),
    )
    .filter(Boolean)

function readProxy(description: string): AttachProxy | undefined {
  const text = oneLine(description)
  const proxyOf = TO_THIS_UNIT.test(text) ? alternatives(PROXY_OF.exec(text)?.[1] ?? '') : []
  if (!proxyOf.length) return undefined
  const subject = alternatives(PROXY_SUBJECT.exec(text)?.[1] ?? '')
  const excluding = captured(text, PROXY_EXCLUDING)
  // A general subject such as "Character" is left out, since an absent subject admits any leader
  // of the units in proxyOf.
  return {
    proxyOf,
    ...(subject.length && !subject.some((piece) => ANYONE.test(piece)) && { subject }),
    ...(excluding && { excluding }),
  }
}

function parseProxyClause(datasheet: Datasheet): AttachProxy | undefined {
  const field = datasheet.attachProxy
  // An empty proxyOf falls back to the ability text, whereas an attachJoin field is used whenever
  // it is present.
  if (!field?.proxyOf?.length) return firstClause(datasheet.abilities, readProxy)
  return {
    proxyOf: [...field.proxyOf],
    ...(field.subject?.length && { subject: [...field.subject] }),
    ...(field.excluding && { excluding: field.excluding }),
  }
}

/**
 * Treat these clauses as read-only: a memoised object may be shared between callers.
 */
const joinClause = memoByRecord(parseJoinClause)
const proxyClause = memoByRecord(parseProxyClause)

/** The rule of a unit that joins another one and then counts as part of it. */
export const joinClauseOf = (datasheet: Datasheet | undefined) => datasheet && joinClause(datasheet)

/** The rule by which characters that can lead another unit can also lead this bodyguard. */
export const proxyClauseOf = (datasheet: Datasheet | undefined) => datasheet && proxyClause(datasheet)

/** The datasheet's rule for joining another unit; undefined if the datasheet lists units that it can lead. */
export const joinFor = (datasheet: Datasheet | undefined) =>
  datasheet?.attachTo?.length ? undefined : joinClauseOf(datasheet)

export function canAttach(datasheet: Datasheet | undefined): boolean {
  return Boolean(
    datasheet?.attachTo?.length || datasheet?.attachToKeywords?.length || joinClauseOf(datasheet),
  )
}

export function isSupport(datasheet: Datasheet | undefined, roster?: Pick<Roster, 'units'>): boolean {
  if (datasheet?.support) return true
  // The condition holds if any unit in the roster has one of these names within its own. Without a
  // roster it can't be checked and counts as not met.
  const beside = datasheet?.supportIf?.armyIncludes.map(norm)
  if (!beside?.length || !roster) return false
  return roster.units.some((unit) => beside.some((name) => norm(unit.name).includes(name)))
}

/** The further units that an Enhancement or Upgrade lets its bearer be attached to. */
export function attachExtendsOf(roster: Roster, unit: RosterUnit): AttachExtension | undefined {
  const names = [unit.enhancementName, unit.upgradeName].filter(Boolean)
  if (!names.length) return undefined
  const faction = getFactionData(rosterEdition(roster), unit.alliedFactionId ?? roster.factionId)
  const detachments = faction?.detachments ?? []
  const chosen = detachments.filter((detachment) => roster.detachmentNames.includes(detachment.name))
  const others = detachments.filter((detachment) => !roster.detachmentNames.includes(detachment.name))
  // The chosen detachments come first, so their item wins if another detachment has one of the
  // same name. The others remain as a fallback. Items without attachExtends are passed over, so
  // one of them can't hide a later match.
  return [...chosen, ...others]
    .flatMap((detachment) => [...(detachment.enhancements ?? []), ...(detachment.upgrades ?? [])])
    .find((item) => item.attachExtends && names.includes(item.name))?.attachExtends
}
