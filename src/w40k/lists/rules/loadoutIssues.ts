import { groupBy } from '@/basics/grouping'
import { tg } from '@/i18n/content'
import { titleCaseWeapon } from '@/i18n/naming'
import { tr, trn } from '@/i18n/tr'
import type { Composition, Datasheet, Faction } from '@/w40k/data/records'
import { pricingFor, rosterEdition, rosterFaction } from '@/w40k/data/registry'
import { rosterPatrol, rosterPatrolUnits } from '../formats/patrolLists'
import {
  clampComp,
  type DroppedPicks,
  type PickOverflow,
  pickOverflow,
  rangedCapOverflow,
} from '../loadout/clamp'
import { unresolvedPicks } from '../loadout/migrate'
import { rosterShape, tierMakeupParts } from '../loadout/tiers'
import type { Roster, RosterUnit, UnitComp, ValidationIssue } from '../records'
import { unitData } from '../unitData'
import { armyRuleBanning, detachmentBanning } from './addLimits'
import { error, once, shown, warning } from './findings'
import { rosterDatasheet } from './muster'
import { clausesReachWhole } from './restrictions'
import { retiredDetachmentNames } from './sizes'
import { phrasesOfFaction } from './warlord'

// ---- Units that the army may not include ----

/** The banned datasheets of the list's own faction, by the name of what bans them. */
function bannedBy(
  roster: Roster,
  banning: (datasheet: Datasheet) => string | undefined,
): [string, string[]][] {
  const own = roster.units.flatMap((unit) => (unit.alliedFactionId ? [] : (unitData(roster, unit) ?? [])))
  return [...groupBy(once(own), banning)].map(([source, banned]) => [
    source,
    once(banned.map(({ name }) => name)),
  ])
}

export const armyRuleBanIssues = (roster: Roster): ValidationIssue[] =>
  bannedBy(roster, (datasheet) => armyRuleBanning(roster, datasheet)).map(([rule, units]) =>
    error(
      'army-rule-banned',
      tr("This army can't include {units}", { units: shown(units) }),
      tr("{rule}: your army can't include these units under any detachment.", { rule: tg(rule) }),
    ),
  )

export const detachmentBanIssues = (roster: Roster): ValidationIssue[] =>
  bannedBy(roster, (datasheet) => detachmentBanning(roster, datasheet, { allyRules: false })).map(
    ([name, units]) => {
      const detachment = tg(name)
      return error(
        'det-banned',
        tr("{detachment} can't include {units}", { detachment, units: shown(units) }),
        tr(
          "{detachment}'s restrictions: an army that takes it cannot include these datasheets. Field them under another detachment, or drop it.",
          { detachment },
        ),
      )
    },
  )

// ---- What a new book took away ----

const PICKS_SHOWN = 3
const UNITS_SHOWN = 6

function retiredDetachmentIssue(roster: Roster, faction: Faction): ValidationIssue[] {
  const names = faction.detachments ? retiredDetachmentNames(roster.detachmentNames, faction.detachments) : []
  if (!names.length) return []
  if (names.length === 1) {
    return [
      error(
        'detachment-retired',
        tr("{name} is no longer in this army's book", { name: shown(names) }),
        tr(
          'Its rules, stratagems and enhancements no longer apply. Untick it under Detachments and pick a current one.',
        ),
      ),
    ]
  }
  return [
    error(
      'detachment-retired',
      trn(
        names.length,
        "{n} detachment is no longer in this army's book",
        "{n} detachments are no longer in this army's book",
      ),
      tr(
        '{names}. Their rules, stratagems and enhancements no longer apply. Untick them under Detachments and pick a current one.',
        { names: shown(names) },
      ),
    ),
  ]
}

function retiredPicks(roster: Roster, unit: RosterUnit): string[] {
  const composition = unitData(roster, unit)?.composition
  if (!composition || !unit.comp) return []
  const keys = once(unresolvedPicks(composition, unit.comp).map(({ key }) => key.replace(/#\d+$/, '')))
  if (!keys.length) return []
  const picks = shown(keys.slice(0, PICKS_SHOWN).map(titleCaseWeapon))
  const more = keys.length > PICKS_SHOWN ? tr(', +{n} more', { n: keys.length - PICKS_SHOWN }) : ''
  return [`${tg(unit.name)} (${picks}${more})`]
}

/** Only a faction whose book has been replaced marks its datasheets with the book they belong to. */
export function bookChangedIssues(
  roster: Roster,
  faction: Faction | undefined = rosterFaction(roster),
): ValidationIssue[] {
  if (!faction?.units.some((datasheet) => datasheet.codexOf)) return []
  const issues = retiredDetachmentIssue(roster, faction)
  const units = roster.units.flatMap((unit) => retiredPicks(roster, unit))
  if (!units.length) return issues
  const more = units.length > UNITS_SHOWN ? tr('; and {n} more', { n: units.length - UNITS_SHOWN }) : ''
  const message =
    units.length === 1
      ? tr('A unit was built with wargear its datasheet no longer offers')
      : trn(
          units.length,
          '{n} unit was built with wargear its datasheet no longer offers',
          '{n} units were built with wargear their datasheets no longer offer',
        )
  const detail = tr(
    '{list}. These have reverted to the default loadout and the points have been recalculated. Re-check them against the current book.',
    { list: units.slice(0, UNITS_SHOWN).join('; ') + more },
  )
  return [...issues, warning('loadout-retired', message, detail)]
}

// ---- Saved loadouts that the data reads differently now ----

type Counts = Readonly<Record<string, number>>

/** `counts` holds all model types of the datasheet; a name that is none of them was never chosen. */
const sameCounts = (wanted: Counts, counts: Counts) =>
  Object.entries(wanted).every(([model, n]) => (counts[model] ?? n) === n)

export function tierMakeupIssues(roster: Roster): ValidationIssue[] {
  return roster.units.flatMap((unit) => {
    const datasheet = unitData(roster, unit)
    const allied = Boolean(unit.alliedFactionId)
    const { tier } = rosterShape(datasheet, unit.tierIndex, allied)
    if (!datasheet?.composition || !tier?.counts || !unit.comp) return []
    const saved = clampComp(datasheet.composition, tier.models ?? 0, unit.comp).counts
    if (sameCounts(tier.counts, saved)) return []
    const makeup = (counts: Record<string, number>) =>
      tierMakeupParts(datasheet, { ...tier, counts })
        .map(({ n, model }) => `${n}× ${tg(model)}`)
        .join(', ')
    const savedHere = Object.fromEntries(Object.keys(tier.counts).map((model) => [model, saved[model] ?? 0]))
    const other = pricingFor(datasheet, allied).find(
      (row) => row !== tier && row.models === tier.models && row.counts && sameCounts(row.counts, saved),
    )
    const values = { saved: makeup(savedHere), points: other?.points }
    return [
      warning(
        `tier-makeup-changed-${unit.uid}`,
        tr('{name}: {points} pts buys {makeup}', {
          name: tg(unit.name),
          points: tier.points,
          makeup: makeup(tier.counts),
        }),
        other
          ? tr(
              'This list was saved with {saved}, which is the {points} pts size. Pick a size on the unit to clear this.',
              values,
            )
          : tr('This list was saved with {saved}. Pick a size on the unit to clear this.', values),
      ),
    ]
  })
}

const droppedItems = (dropped: readonly DroppedPicks[]) =>
  dropped.map(({ name, n }) => `${n > 1 ? `${n}× ` : ''}${tg(titleCaseWeapon(name))}`).join(', ')

interface Overflow<Row> {
  unit: RosterUnit
  composition: Composition
  rows: Row[]
  label: (row: Row) => string
}

/** The units whose saved picks overflow, with a label for each model that a row tells of. */
function overflows<Row extends PickOverflow>(
  roster: Roster,
  read: (composition: Composition, size: number, comp: UnitComp) => Row[],
): Overflow<Row>[] {
  return roster.units.flatMap((unit) => {
    if (!unit.comp) return []
    const { composition, size } = rosterShape(
      unitData(roster, unit),
      unit.tierIndex,
      Boolean(unit.alliedFactionId),
    )
    const rows = composition ? read(composition, size, unit.comp) : []
    if (!composition || !rows.length) return []
    const { counts } = clampComp(composition, size, unit.comp)
    const label = ({ model, index }: Row) =>
      index >= 0 && (counts[model] ?? 0) > 1 ? `${tg(model)} ${index + 1}` : tg(model)
    return [{ unit, composition, rows, label }]
  })
}

export const rangedCapIssues = (roster: Roster): ValidationIssue[] =>
  overflows(roster, rangedCapOverflow).map(({ unit, rows, label }) =>
    warning(
      `ranged-cap-${unit.uid}`,
      tr('{name}: no more than {max} ranged weapons per model', {
        name: tg(unit.name),
        max: Math.min(...rows.map((row) => row.max)),
      }),
      tr(
        "Saved with more than that: {list}. Any change to the unit's wargear keeps the loadout shown and clears this.",
        {
          list: rows
            .map((row) =>
              tr('{model} ({weapons} left off)', { model: label(row), weapons: droppedItems(row.dropped) }),
            )
            .join('; '),
        },
      ),
    ),
  )

export const pickOverflowIssues = (roster: Roster): ValidationIssue[] =>
  overflows(roster, pickOverflow).map(({ unit, composition, rows, label }) =>
    warning(
      `pick-overflow-${unit.uid}`,
      tr('{name}: saved with more wargear than its card allows', { name: tg(unit.name) }),
      tr("Left off: {list}. Any change to the unit's wargear keeps the loadout shown and clears this.", {
        list: composition.singleModel
          ? droppedItems(rows.flatMap((row) => row.dropped))
          : rows
              .map((row) =>
                tr('{model}: {weapons}', { model: label(row), weapons: droppedItems(row.dropped) }),
              )
              .join('; '),
      }),
    ),
  )

// ---- Combat Patrol ----

/** Enhancements of the box on units that their cards do not name. */
export function patrolCarrierIssues(roster: Roster): ValidationIssue[] {
  const box = rosterPatrol(roster)
  if (!box) return []
  const units = rosterPatrolUnits(roster)
  const reach = { extra: phrasesOfFaction(rosterEdition(roster), roster.factionId), resolvers: units }
  const onModels: string[] = []
  const onUnits: string[] = []
  for (const unit of roster.units) {
    const card = box.detachment.enhancements?.find((item) => item.name === unit.enhancementName)
    if (!card?.restrictedTo?.length) continue
    if (clausesReachWhole(rosterDatasheet(roster, unit), card.restrictedTo, reach)) continue
    const entries = card.onUnit ? onUnits : onModels
    entries.push(`${tg(unit.name)}: ${tg(card.name)}`)
  }
  const message = tr('Enhancement on an ineligible unit')
  const issues: ValidationIssue[] = []
  if (onModels.length) {
    const join = onModels.join(', ')
    const detail = tr('{join}. An Enhancement goes only on the models its card names.', { join })
    issues.push(error('enh-keyword', message, detail))
  }
  if (onUnits.length) {
    const join = onUnits.join(', ')
    const detail = tr('{join}. An Upgrade goes only on the units its card names.', { join })
    issues.push(error('patrol-upgrade-carrier', message, detail))
  }
  return issues
}
