import { withFields } from '@/basics/fields'
import { memoize, memoizePair } from '@/basics/memoize'
import { wordsWithoutPunctuation } from '@/basics/names'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { tr } from '@/i18n/tr'
import type {
  HH3Allegiance,
  HH3Data,
  HH3Oath,
  HH3OathSystem,
  HH3RitePackage,
  HH3SubFactionSystem,
  HH3Tactica,
} from '../data/records'
import {
  contingentOf,
  detachmentOf,
  detListOf,
  linkedLordOfWarDetachment,
  touch,
  withDetachment,
} from './force'
import { detachmentDef, factionById, SHATTERED_LEGIONS } from './pack'
import {
  type HH3Detachment,
  type HH3Roster,
  type HH3SubFactions,
  type HH3SwornOaths,
  MAIN_CONTINGENT,
} from './records'

// Choices that an army or a contingent makes once: a sub-faction, Oaths of Moment, a designation, a rite of war.
// Setting one doesn't validate it: the checks of the whole force do.

/** For example "loyalist forces only". */
export const allegianceOnlyText = (allegiance: HH3Allegiance): string =>
  allegiance === 'loyalist' ? tr('loyalist forces only') : tr('traitor forces only')

/* ---- Sub-factions ---- */

export const subFactionForLegion = (
  data: HH3Data,
  legion: string | undefined,
): HH3SubFactionSystem | undefined =>
  legion ? data.forceSystem?.subFactions?.find((system) => system.faction === legion) : undefined

export const subFactionFor = (data: HH3Data, force: HH3Roster): HH3SubFactionSystem | undefined =>
  subFactionForLegion(data, force.legion)

export interface DetachmentSubFactions {
  system?: HH3SubFactionSystem
  subFactions: readonly string[]
}

/** Without duplicates: an app version that doesn't know `secondSubFaction` can set `subFaction` to the same name. */
export const subFactionsOf = ({ subFaction, secondSubFaction }: HH3SubFactions): readonly string[] =>
  [...new Set([subFaction, secondSubFaction])].filter((name) => name !== undefined)

/** The sub-factions that apply to a detachment. If it uses another army list than the force, it has its own. */
export function detSubFaction(
  data: HH3Data,
  force: HH3Roster,
  detachment?: HH3Detachment,
): DetachmentSubFactions {
  const other = detachment && detachmentDef(data, detachment.defId)?.subFactionsOf
  const list = other ?? (detachment ? detListOf(force, detachment) : force.legion)
  const system = subFactionForLegion(data, list)
  if (!detachment || list === force.legion) return { system, subFactions: subFactionsOf(force) }
  return { system, subFactions: system ? subFactionsOf(subFactionChooserFor(data, force, detachment)) : [] }
}

/** The detachment whose sub-factions count for this one: itself, or the hired Lords of War that it accompanies. */
export const subFactionChooserFor = (
  data: HH3Data,
  force: HH3Roster,
  detachment: HH3Detachment,
): HH3Detachment =>
  (!detachmentDef(data, detachment.defId)?.subFactionsOf &&
    linkedLordOfWarDetachment(data, force, detachment)) ||
  detachment

/** The sub-factions of the army and of its contingents, each once. What one of them unlocks, the whole force has. */
export const chosenSubFactions = memoizePair((data: HH3Data, force: HH3Roster) => {
  const chosen = [undefined, ...force.detachments].flatMap((detachment) => {
    const { system, subFactions } = detSubFaction(data, force, detachment)
    return system?.options.filter(({ name }) => subFactions.includes(name)) ?? []
  })
  return [...new Set(chosen)]
})

/** Whether two detachments of this name are unlocked instead of one, for the same price. */
export const isDetachmentDoubled = (data: HH3Data, force: HH3Roster, defName: string): boolean =>
  chosenSubFactions(data, force).some(({ doublesDetachment }) => doublesDetachment === defName)

/** Removes the name if it was chosen, or else adds it. If there is no room, it replaces the last one. */
export const toggledWithLimit = (chosen: readonly string[], name: string, max: number): readonly string[] =>
  chosen.includes(name) ? chosen.filter((other) => other !== name) : [...chosen.slice(0, max - 1), name]

const choosingOf = (name?: string, second?: string): HH3SubFactions => ({
  subFaction: name || undefined,
  secondSubFaction: second || undefined,
})

export const setSubFaction = (force: HH3Roster, name?: string, second?: string): HH3Roster =>
  withFields(touch(force), choosingOf(name, second))

export const setDetSubFaction = (
  force: HH3Roster,
  detKey: string,
  name?: string,
  second?: string,
): HH3Roster =>
  withDetachment(force, detKey, (detachment) => withFields(detachment, choosingOf(name, second)))

/* ---- Oaths of Moment ---- */

export const oathSystemForLegion = (data: HH3Data, legion: string | undefined): HH3OathSystem | undefined =>
  legion ? data.forceSystem?.oaths?.find((system) => system.faction === legion) : undefined

export const oathSystemFor = (data: HH3Data, force: HH3Roster): HH3OathSystem | undefined =>
  oathSystemForLegion(data, force.legion)

export const oathNamed = (system: HH3OathSystem | undefined, name: string): HH3Oath | undefined =>
  system?.options.find((oath) => oath.name === name)

/** Whether the army names the Legions of its survivors instead of swearing oaths, as Shattered Legions do. */
export const asksForLegions = ({ faction }: HH3OathSystem): boolean => faction === SHATTERED_LEGIONS

export const oathLabel = (oath: HH3Oath): string => oath.display ?? oath.name

export interface DetachmentOaths {
  system?: HH3OathSystem
  oaths: readonly string[]
  oathLegion?: string
  choices: Readonly<Record<string, string>>
  /** How many oaths the contingent may swear; Infinity if its army has no limit. */
  max: number
}

const NO_OATHS: DetachmentOaths = Object.freeze({ oaths: [], choices: {}, max: 0 })

const swornUnder = (system: HH3OathSystem, sworn: HH3SwornOaths, max: number): DetachmentOaths => ({
  system,
  oaths: sworn.oaths ?? [],
  oathLegion: sworn.oathLegion,
  choices: sworn.oathChoices ?? {},
  max,
})

/** The oaths of the contingent that the detachment belongs to. */
export function detOaths(data: HH3Data, force: HH3Roster, detachment: HH3Detachment): DetachmentOaths {
  const kind = detachmentDef(data, detachment.defId)?.kind
  if (kind === 'warlord' || kind === 'lord-of-war') return NO_OATHS
  const contingent = contingentOf(data, detachment)
  if (contingent === MAIN_CONTINGENT) {
    // If two forces fight as one, the second has its own oaths.
    const sworn = detachment.legion ? detachment : force
    const system = oathSystemForLegion(data, sworn.legion)
    return system ? swornUnder(system, sworn, system.max ?? Number.POSITIVE_INFINITY) : NO_OATHS
  }
  const ally = detachmentOf(force, contingent)
  const system = oathSystemForLegion(data, ally?.legion)
  return ally && system ? swornUnder(system, ally, system.alliedMax ?? 1) : NO_OATHS
}

/** Why sworn oaths don't allow units of this role in the detachment. */
export function oathChoiceBlocks(
  data: HH3Data,
  force: HH3Roster,
  detachment: HH3Detachment,
  role: string,
): string[] {
  const { system, oaths } = detOaths(data, force, detachment)
  return oaths.flatMap((name) => {
    const oath = oathNamed(system, name)
    if (!oath) return []
    const label = oathLabel(oath)
    const blocks: string[] = []
    if (oath.bansChoices?.includes(role)) {
      blocks.push(tr('{label} bars {role} choices from this detachment', { label, role }))
    }
    if (oath.onlyChoices && !oath.onlyChoices.includes(role)) {
      const join = oath.onlyChoices.join(tr(' and '))
      blocks.push(tr('{label} allows only {join} choices in this detachment', { label, join }))
    }
    return blocks
  })
}

const NUMERAL = /^\s*[IVXLC]+\s*[-‐‑‒–—]\s*/i

const factionsByWords = memoize((data: HH3Data) => {
  const named = new Map<string, string>()
  for (const { name, id } of data.factions)
    if (!named.has(wordsWithoutPunctuation(name))) named.set(wordsWithoutPunctuation(name), id)
  return named
})

/** The id of the army list that an armoury such as "XVI – Sons of Horus" belongs to. */
export const oathLegionId = (data: HH3Data, armoury: string | undefined): string | undefined =>
  armoury ? factionsByWords(data).get(wordsWithoutPunctuation(armoury.replace(NUMERAL, ''))) : undefined

type Choices = Readonly<Record<string, string>> | undefined

const choicesOf = (entries: [string, string][]): Record<string, string> | undefined =>
  entries.length > 0 ? Object.fromEntries(entries) : undefined

/** Keeps only the choices of oaths that are still sworn. */
export const keptChoices = (choices: Choices, oaths: readonly string[] | undefined) =>
  choicesOf(Object.entries(choices ?? {}).filter(([oath]) => oaths?.includes(oath)))

export const withChoice = (choices: Choices, oath: string, choice: string | undefined) => {
  const kept = Object.entries(choices ?? {})
  const at = kept.findIndex(([name]) => name === oath)
  if (choice) kept.splice(at < 0 ? kept.length : at, 1, [oath, choice])
  else if (at >= 0) kept.splice(at, 1)
  return choicesOf(kept)
}

const swearing = (sworn: HH3SwornOaths, oaths: readonly string[] | undefined): HH3SwornOaths => ({
  oaths: oaths?.length ? [...oaths] : undefined,
  oathChoices: keptChoices(sworn.oathChoices, oaths),
})

const choosing = (sworn: HH3SwornOaths, oath: string, choice: string | undefined): HH3SwornOaths => ({
  oathChoices: withChoice(sworn.oathChoices, oath, choice),
})

export const setOaths = (force: HH3Roster, oaths?: readonly string[]): HH3Roster =>
  withFields(touch(force), swearing(force, oaths))

export const setOathChoice = (force: HH3Roster, oath: string, choice?: string): HH3Roster =>
  withFields(touch(force), choosing(force, oath, choice))

export const setOathLegion = (force: HH3Roster, armoury?: string): HH3Roster =>
  withFields(touch(force), { oathLegion: armoury || undefined })

export const setDetOaths = (force: HH3Roster, detKey: string, oaths?: readonly string[]): HH3Roster =>
  withDetachment(force, detKey, (detachment) => withFields(detachment, swearing(detachment, oaths)))

export const setDetOathChoice = (
  force: HH3Roster,
  detKey: string,
  oath: string,
  choice?: string,
): HH3Roster =>
  withDetachment(force, detKey, (detachment) => withFields(detachment, choosing(detachment, oath, choice)))

export const setDetOathLegion = (force: HH3Roster, detKey: string, armoury?: string): HH3Roster =>
  withDetachment(force, detKey, (detachment) => withFields(detachment, { oathLegion: armoury || undefined }))

/* ---- Designations and rites of war ---- */

export interface DesignationChoice {
  name: string
  /** Name of the reaction that the force gains with this designation. `lost` is the reaction that it gives up. */
  card: string
  lost?: string
}

const isUndesignated = (data: HH3Data, force: HH3Roster): boolean =>
  chosenSubFactions(data, force).some(({ undesignated }) => undesignated)

/** The force's designation. Ignores a stored one if the army's doctrine has none. */
export const designationOfForce = (data: HH3Data, force: HH3Roster): string | undefined =>
  isUndesignated(data, force) ? undefined : force.designation

export function designationsFor(data: HH3Data, force: HH3Roster): DesignationChoice[] {
  if (force.legion !== 'solar-auxilia' || isUndesignated(data, force)) return []
  const choices = new Map<string, DesignationChoice>()
  for (const { designation, name: card, inPlaceOf: lost } of data.battle?.reactions ?? []) {
    if (designation) choices.set(designation, { name: designation, card, lost })
  }
  return [...choices.values()].sort((a, b) => a.name.localeCompare(b.name))
}

export const setDesignation = (force: HH3Roster, designation?: string): HH3Roster =>
  withFields(touch(force), { designation: designation || undefined })

/** The rite under which a legion fights in this force. Only the force's own legion chooses one. */
export const ritePackageFor = (
  force: HH3Roster,
  legion?: string,
  detachment?: HH3Detachment,
): HH3RitePackage => {
  // If two forces fight as one side, each detachment of the second force has its own rite, which only applies to that
  // detachment's legion.
  if (detachment?.ritePackage) return legion === detachment.legion ? detachment.ritePackage : 'astartes'
  const own = force.legion && (legion ?? force.legion) === force.legion
  return (own && force.ritePackage) || 'astartes'
}

const tacticaOf = (data: HH3Data, legion: string | undefined, variant: HH3RitePackage) =>
  data.battle?.tacticas?.find((row: HH3Tactica) => row.legion === legion && row.variant === variant)

export const hasHereticusRite = (data: HH3Data, legion: string | undefined): boolean =>
  !!legion && tacticaOf(data, legion, 'hereticus') !== undefined

export interface RiteChoice {
  pkg: HH3RitePackage
  name: string
  rules: string[]
  blocked?: string
}

export function ritePackagesFor(data: HH3Data, force: HH3Roster): RiteChoice[] {
  const { legion } = force
  if (!legion || !hasHereticusRite(data, legion)) return []
  const legionName = factionById(data, legion)?.name ?? legion
  const rulesOf = (variant: HH3RitePackage) =>
    (tacticaOf(data, legion, variant)?.rules ?? []).map((rule) => rule.name)
  return [
    { pkg: 'astartes', name: `Legiones Astartes ${legionName}`, rules: rulesOf('astartes') },
    {
      pkg: 'hereticus',
      name: `Legiones Hereticus ${legionName}`,
      rules: rulesOf('hereticus'),
      ...(force.allegiance !== 'traitor' && { blocked: tr('Traitor allegiance only') }),
    },
  ]
}

export const setRitePackage = (force: HH3Roster, pkg?: HH3RitePackage): HH3Roster =>
  withFields(touch(force), { ritePackage: pkg || undefined })

/** The choice recorded for a sworn oath. */
export const oathChoiceOf = (choices: Choices, oath: string): string | undefined =>
  ownPropertyOf(choices, oath)
