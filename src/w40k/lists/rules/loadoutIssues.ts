/*
 * Compares the models and wargear saved with each unit with what its current datasheet and size
 * allow, and returns a warning for each unit that differs. The size checks look at model counts:
 * `tierMakeupIssues` handles tiers that prescribe a count for each model type, and
 * `changedUnitSizeIssues` handles units whose total or mix has changed otherwise. The wargear
 * checks share `overflows`, which runs a given reader over the units and supplies labels for the
 * models concerned. Nothing here changes the roster, so a warning remains until the user edits the
 * unit.
 */
import { tierMakeupParts } from '@/collection/makeup'
import { tg, tgModel } from '@/i18n/content'
import { titleCaseWeapon } from '@/i18n/naming'
import { tr, trn } from '@/i18n/tr'
import type { Composition, Datasheet } from '@/w40k/data/records'
import { pricingFor } from '@/w40k/data/registry'
import { clampComp } from '../loadout/clamp'
import { migrateSavedPicks } from '../loadout/migrate'
import { type DroppedPicks, type PickOverflow, pickOverflow, rangedCapOverflow } from '../loadout/overflow'
import { compositionAndSizeOf, formerUnitSize, rosterShape } from '../loadout/unitSizes'
import type { Roster, RosterUnit, UnitComp, ValidationIssue } from '../records'
import { unitData } from '../unitData'
import { warning } from './findings'

type Counts = Readonly<Record<string, number>>

/**
 * Whether the counts of all model types match. Names missing from `counts` aren't model types of the datasheet, so they
 * are ignored.
 */
const sameCounts = (wanted: Counts, counts: Counts) =>
  Object.entries(wanted).every(([model, n]) => (counts[model] ?? n) === n)

/**
 * Reports units whose tier now prescribes other models than were saved. Units without saved picks,
 * and tiers without `counts`, have nothing to compare and are skipped.
 */
export function tierMakeupIssues(roster: Roster): ValidationIssue[] {
  return roster.units.flatMap((unit) => {
    const datasheet = unitData(roster, unit)
    const allied = Boolean(unit.alliedFactionId)
    // Whether the unit is allied affects which pricing rows apply, so the flag is passed here and
    // again to `pricingFor` below.
    const { tier } = rosterShape(datasheet, unit.tierIndex, allied)
    if (!datasheet?.composition || !tier?.counts || !unit.comp) return []
    // Compare the clamped counts, not the raw ones, so that the saved makeup is held to the
    // datasheet's current limits and the tier's size.
    const saved = clampComp(datasheet.composition, tier.models ?? 0, unit.comp).counts
    if (sameCounts(tier.counts, saved)) return []
    const makeup = (counts: Record<string, number>) =>
      tierMakeupParts(datasheet, { ...tier, counts })
        .map(({ n, model }) => `${n}× ${tgModel(model)}`)
        .join(', ')
    // Take the tier's model names, with 0 for those that weren't saved, so that both makeups in
    // the warning list their models in the same order.
    const savedHere = Object.fromEntries(Object.keys(tier.counts).map((model) => [model, saved[model] ?? 0]))
    // Look for a size with as many models that matches the saved makeup. If three Riders were
    // saved under a 100 pts tier of two Riders and a Driver, this finds the 120 pts tier of three
    // Riders, and the detail can name its price.
    const other = pricingFor(datasheet, allied).find(
      (row) => row !== tier && row.models === tier.models && row.counts && sameCounts(row.counts, saved),
    )
    const values = { saved: makeup(savedHere), points: other?.points }
    return [
      warning(
        ['tier-makeup-changed', unit.uid],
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

/**
 * Model types of which the unit has fewer than were saved, because a newer book allows fewer and models of other types
 * took their place.
 */
function exchangedModels(datasheet: Datasheet | undefined, unit: RosterUnit) {
  // Works by comparing the migrated picks before and after clamping: a type that loses models
  // while another gains them has been exchanged.
  const { composition, size, tier } = compositionAndSizeOf(datasheet, unit)
  // Tiers with `counts` are left to `tierMakeupIssues`, so that a unit isn't reported twice for
  // its makeup.
  if (!datasheet?.codexOf || !composition || !unit.comp || tier?.counts) return []
  // Migrate the picks first, because the counts are looked up below by the model names of the
  // current composition.
  const { counts: saved } = migrateSavedPicks(composition, unit.comp)
  const { counts: now } = clampComp(composition, size, unit.comp)
  const kinds = composition.models.map(({ name, max }) => ({
    name,
    max,
    saved: saved[name] ?? 0,
    now: now[name] ?? 0,
  }))
  // Whether any model type has gained models. Ignore leaders (`max` of 1), which older lists counted differently.
  const isExchanged = kinds.some((kind) => kind.now > kind.saved && kind.max !== 1)
  // With 5 and 0 models saved and 3 and 2 now, the second type has gained, so the first is
  // returned with 5 saved and 3 now. If no type has gained, the unit has merely shrunk and nothing
  // is returned.
  return isExchanged ? kinds.filter((kind) => kind.saved > kind.now) : []
}

/** Warnings for units that had more or fewer models in the previous book, or more of one type. */
export function changedUnitSizeIssues(roster: Roster): ValidationIssue[] {
  return roster.units.flatMap((unit) => {
    const datasheet = unitData(roster, unit)
    const { tier } = compositionAndSizeOf(datasheet, unit)
    // A changed total takes precedence. The exchange of model types is examined only if no former
    // size was found, so each unit gets one warning at most.
    const size = formerUnitSize(datasheet, unit.comp, tier)
    const exchanged = size ? [] : exchangedModels(datasheet, unit)
    if (!tier?.models || !(size || exchanged.length)) return []
    const models = (n: number) => trn(n, '{n} model', '{n} models')
    // The same model types are listed for both moments, so the message and its detail can be
    // compared item by item.
    const kinds = (when: 'saved' | 'now') =>
      exchanged.map((kind) => `${kind[when]}× ${tgModel(kind.name)}`).join(', ')
    // A changed total is worded as a number of models, an exchange as counts for each type.
    return [
      warning(
        ['tier-resized', unit.uid],
        tr('{name}: {points} pts buys {makeup}', {
          name: tg(unit.name),
          points: tier.points,
          makeup: size ? models(tier.models) : kinds('now'),
        }),
        tr('This list was saved with {saved}. Pick a size on the unit to clear this.', {
          saved: size ? models(size) : kinds('saved'),
        }),
      ),
    ]
  })
}

/**
 * The count is written only above one: two bolters give "2× Bolter", a single one gives "Bolter".
 */
const droppedItems = (dropped: readonly DroppedPicks[]) =>
  dropped.map(({ name, n }) => `${n > 1 ? `${n}× ` : ''}${tg(titleCaseWeapon(name))}`).join(', ')

/**
 * A unit with at least one row over a limit. `Row` stays generic so that the fields of a
 * particular reader, such as `max` of the ranged cap, reach the code that words the warning.
 */
interface Overflow<Row> {
  unit: RosterUnit
  composition: Composition
  rows: Row[]
  label: (row: Row) => string
}

/** The units whose saved picks exceed a limit, with a label for each model concerned. */
function overflows<Row extends PickOverflow>(
  roster: Roster,
  read: (composition: Composition, size: number, comp: UnitComp) => Row[],
): Overflow<Row>[] {
  // A unit without saved picks can't exceed anything, and one without a composition has no limits
  // to read, so both are dropped.
  return roster.units.flatMap((unit) => {
    if (!unit.comp) return []
    const { composition, size } = rosterShape(
      unitData(roster, unit),
      unit.tierIndex,
      Boolean(unit.alliedFactionId),
    )
    const rows = composition ? read(composition, size, unit.comp) : []
    if (!composition || !rows.length) return []
    // The clamped counts decide whether a label needs a number. Index 0 among two Pilots gives
    // "Pilot 1", while a lone Pilot, or a row with a negative index, gets the bare name.
    const { counts } = clampComp(composition, size, unit.comp)
    const label = ({ model, index }: Row) =>
      index >= 0 && (counts[model] ?? 0) > 1 ? `${tgModel(model)} ${index + 1}` : tgModel(model)
    return [{ unit, composition, rows, label }]
  })
}

/**
 * Models of one unit can have different caps, and the message states the lowest. `overflows`
 * returns no unit without rows, so `Math.min` has at least one value and can't yield Infinity.
 */
export const rangedCapIssues = (roster: Roster): ValidationIssue[] =>
  overflows(roster, rangedCapOverflow).map(({ unit, rows, label }) =>
    warning(
      ['ranged-cap', unit.uid],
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

/**
 * Covers the limits that `pickOverflow` reads. A single-model unit lists its items without a
 * label, because there is only one model they could belong to.
 */
export const pickOverflowIssues = (roster: Roster): ValidationIssue[] =>
  overflows(roster, pickOverflow).map(({ unit, composition, rows, label }) =>
    warning(
      ['pick-overflow', unit.uid],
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
