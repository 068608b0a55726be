import { memoize } from '@/basics/memoize'
import { webService } from '@/platform/webService'
import type { HH3Data, HH3Unit } from '../data/records'
import { unitOfFill } from '../lists/force'
import { modelCount, subUnitCount, subUnitEntries } from '../lists/modelCounts'
import {
  type DetachmentSubFactions,
  detSubFaction,
  oathChoiceOf,
  subFactionChooserFor,
  subFactionFor,
} from '../lists/muster'
import { groupsOf, groupsOfPresentModels } from '../lists/optionGroups'
import { detachmentDef, factionById } from '../lists/pack'
import type { HH3Detachment, HH3Fill, HH3Roster, HH3SwornOaths } from '../lists/records'
import { rosterTotals } from '../lists/rosterTotals'
import { warlordDetachmentShown } from '../lists/slotFilling'
import { fillsInSlotOrder, isInPrimeSlot } from '../lists/slots'
import { unitCost } from '../lists/unitCost'

// Writes a force as text for a message, which the app can import again. The text is always in English.

const RULE = '─'.repeat(30)
/** Messengers drop plain spaces at the start of a line. */
const INDENT = '\u00a0'.repeat(3)
const DETAIL = `${INDENT}· `

export interface NameWithCount {
  n: number
  name: string
}

export const LEGIONS_SHARED_LIST_NAME = 'Legiones Astartes'

export const factionLabel = (data: HH3Data, legion: string | undefined): string =>
  factionById(data, legion)?.name ?? LEGIONS_SHARED_LIST_NAME

/** The unit's models; empty for a single model that the unit always has. */
export function compositionParts(data: HH3Data, fill: HH3Fill): NameWithCount[] {
  const unit = unitOfFill(data, fill)
  if (!unit) return []
  const models = unit.models.map(({ name }) => ({ n: modelCount(unit, fill.config, name), name }))
  const crews = subUnitEntries(unit).map(({ sub: { name } }) => ({
    n: subUnitCount(unit, fill.config, name),
    name,
  }))
  const parts = [...models, ...crews].filter(({ n }) => n > 0)
  const total = parts.reduce((sum, { n }) => sum + n, 0)
  const [only] = parts
  if (total > 1) return parts
  return only && models.includes(only) && modelCount(unit, undefined, only.name) === 0 ? parts : []
}

const LAST = 99

/**
 * The order in which the text lists the option groups: first those of the models, then those of the unit. A weapon
 * exchanged through an advantage comes last.
 */
export const optionGroupOrder = memoize((unit: HH3Unit): ReadonlyMap<string, number> => {
  const models = new Map(unit.models.map(({ name }, at) => [name, at]))
  const rankOf = (key: string) => {
    const at = key.lastIndexOf('#')
    return (models.get(key.slice(0, at)) ?? LAST) * 100 + Number(key.slice(at + 1))
  }
  const keys = groupsOf(unit).map(({ key }) => key)
  return new Map(keys.sort((a, b) => rankOf(a) - rankOf(b)).map((key, rank) => [key, rank]))
})

/** The wargear that the unit has picked, in the order of the text. The data may no longer have the `unit`. */
export function kitParts({ config }: HH3Fill, unit: HH3Unit | undefined): NameWithCount[] {
  const ranks = unit && optionGroupOrder(unit)
  const borne = new Set(unit && groupsOfPresentModels(unit, config).map(({ key }) => key))
  const picks = Object.entries(config?.choices ?? {})
    .filter(([key]) => !ranks?.has(key) || borne.has(key))
    .map(([key, counts]) => ({ rank: ranks?.get(key) ?? Number.MAX_VALUE, counts }))
    .sort((a, b) => a.rank - b.rank)
    .flatMap(({ counts }) =>
      Object.entries(counts)
        .filter(([, n]) => n > 0)
        .sort(([a], [b]) => a.localeCompare(b))
        .map(([name, n]) => ({ n, name: name.trim() })),
    )
  const upgrades = Object.entries(config?.upgrades ?? {})
    .filter(([, on]) => on)
    .map(([name]) => ({ n: 1, name: name.trim() }))
    .sort((a, b) => a.name.localeCompare(b.name))
  return [...picks, ...upgrades]
}

export const oathWithChoice = (name: string, { oathChoices }: HH3SwornOaths): string => {
  const choice = oathChoiceOf(oathChoices, name)
  return choice ? `${name} (${choice})` : name
}

const swornLines = (sworn: HH3SwornOaths): string[] => [
  ...(sworn.oaths?.length
    ? [`Oaths of Moment: ${sworn.oaths.map((name) => oathWithChoice(name, sworn)).join(' · ')}`]
    : []),
  ...(sworn.oathLegion ? [`Panoply of Old: ${sworn.oathLegion}`] : []),
]

const subFactionLine = ({ system, subFactions }: DetachmentSubFactions): string[] =>
  system && subFactions.length ? [`${system.label}: ${subFactions.join(' · ')}`] : []

function unitLines(data: HH3Data, force: HH3Roster, detachment: HH3Detachment, fill: HH3Fill): string[] {
  const unit = unitOfFill(data, fill)
  if (!unit) return []
  const { advantage, advantageRole } = fill
  const tags = [
    ...(isInPrimeSlot(data, force, detachment, fill) ? ['Prime'] : []),
    ...(advantage ? [advantageRole ? `${advantage} (${advantageRole})` : advantage] : []),
  ]
  const models = compositionParts(data, fill).map(({ n, name }) => `${n}× ${name}`)
  const kit = kitParts(fill, unit).map(({ n, name }) => (n === 1 ? name : `${n}× ${name}`))
  return [
    [`${unit.name} — ${unitCost(unit, fill.config)} pts`, ...tags].join(' · '),
    ...[models, kit].filter((parts) => parts.length).map((parts) => DETAIL + parts.join(', ')),
  ]
}

function detachmentLines(data: HH3Data, force: HH3Roster, detachment: HH3Detachment): string[] {
  const ally = factionById(data, detachment.legion)?.name
  const head = [detachmentDef(data, detachment.defId)!.name, ...(ally ? [ally] : [])].join(' · ')
  const units = fillsInSlotOrder(data, force, detachment)
  const subFactions = detSubFaction(data, force, detachment)
  const choosesItself =
    subFactions.system !== subFactionFor(data, force) &&
    subFactionChooserFor(data, force, detachment) === detachment
  return [
    '',
    head.toUpperCase(),
    ...[...swornLines(detachment), ...(choosesItself ? subFactionLine(subFactions) : [])].map(
      (line) => INDENT + line,
    ),
    ...(units.length
      ? units.flatMap((fill) => unitLines(data, force, detachment, fill))
      : [`${DETAIL}Empty`]),
  ]
}

const counted = (n: number, word: string) => `${n} ${word}${n === 1 ? '' : 's'}`

export function hh3RosterToText(data: HH3Data, force: HH3Roster): string {
  const { name, legion, allegiance, designation, ritePackage, pointsLimit } = force
  const { points, issues, warlordLowPool, warlordLowCap, alliedPool, alliedCap } = rosterTotals(data, force)
  const label = factionLabel(data, legion)
  const status = issues.length ? `⚠ ${counted(issues.length, 'issue')}` : '✓ Legal'
  const shown = force.detachments.filter(
    (detachment) => detachmentDef(data, detachment.defId) && warlordDetachmentShown(data, force, detachment),
  )
  const units = shown.reduce((sum, { fills }) => sum + fills.length, 0)
  return [
    name,
    RULE,
    'Game: The Horus Heresy · 3rd Edition',
    `Faction: ${label} · ${allegiance === 'loyalist' ? 'Loyalist' : 'Traitor'}`,
    ...(ritePackage === 'hereticus' ? [`Rite of War: Legiones Hereticus ${label}`] : []),
    ...swornLines(force),
    `Total: ${points} / ${pointsLimit} pts · ${status}`,
    `Warlord Pool: ${warlordLowPool} / ${warlordLowCap} pts`,
    ...(alliedPool > 0 ? [`Allies: ${alliedPool} / ${alliedCap} pts`] : []),
    // Keep these lines at the end of the head: an older app version stops reading the head at the first line that it
    // doesn't know.
    ...subFactionLine(detSubFaction(data, force)),
    ...(designation ? [`Designation: ${designation}`] : []),
    ...shown.flatMap((detachment) => detachmentLines(data, force, detachment)),
    '',
    RULE,
    `${points} / ${pointsLimit} pts · ${counted(units, 'unit')} · ${label}`,
    ['Built with Quorvel', ...(webService ? [webService] : [])].join(' · '),
  ].join('\n')
}
