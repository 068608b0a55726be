/*
 * Builds the content of the pickers with which a player sets up one side of an attack.
 * `pickerForNextChoice` says which picker is due, and `sidePickerContent` looks up its builder in
 * `CHOICES` and returns title, options and chosen keys. Nothing is changed here: `pick` turns an
 * option's key into a patch for the side's setup, which the caller has to apply. Where a side is
 * already resolved, its actual force takes precedence over the stored setup.
 */
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { SideSetup } from '@/prefs/threatMemory'
import { Factions, listTheme } from '@/theme/factionThemes'
import { accentOnPage, Palette } from '@/theme/tokens'
import type { PickOption } from '@/ui/OptionPicker'
import type { EditionId } from '@/w40k/data/records'
import { getEditionFactions, getFactionData } from '@/w40k/data/registry'
import { offeredDetachments } from '@/w40k/lists/formats/patrols'
import { unitPointsInRoster } from '@/w40k/lists/loadout/points'
import type { Roster } from '@/w40k/lists/records'
import { attachedGroups, clusterByAttachment } from '@/w40k/lists/rules/attachment/attachment'
import type { ResolvedSide } from '@/w40k/threat/sides'
import { pickShown } from '@/w40k/threat/sides'
import { enhancementOptionKey, enhancementOptions, NO_PICK } from '@/w40k/threat/state'
import {
  detachmentPoints,
  exceedsDetachmentPoints,
  type SideSetupPatch,
  sideDatasheetPatch,
  sideDetachmentsPatch,
  sideFactionPatch,
  sideListPatch,
  sideUnitFromListPatch,
  toggledDetachment,
} from './patches'
import { joinedWithDots, modelsText, pointsText } from './texts'

/** What the player can choose for a side. */
export type PickerKind = 'faction' | 'sheet' | 'list' | 'listUnit' | 'detachment' | 'enhancement'

export interface SideInfo {
  edition: EditionId
  lists: readonly Roster[]
  setup: SideSetup
  /**
   * Null if the setup doesn't lead to a usable side yet. The helpers below then fall back on
   * `setup`.
   */
  resolved: ResolvedSide | null
}

/**
 * The setup can still hold the id of a list while the side is built from a faction, so the source
 * is checked before the id.
 */
export const listOfSide = ({ lists, setup }: Pick<SideInfo, 'lists' | 'setup'>): Roster | undefined =>
  setup.source === 'roster' ? lists.find(({ id }) => id === setup.rosterId) : undefined

/**
 * Before the side is resolved, the faction comes from the setup or from the chosen list, depending
 * on the source.
 */
export const factionOfSide = ({ setup, resolved, lists }: Omit<SideInfo, 'edition'>): string | undefined =>
  resolved?.side.force.factionId ??
  (setup.source === 'build' ? setup.factionId : listOfSide({ lists, setup })?.factionId)

/** The next choice that a side needs. A faction or list that no longer exists counts as missing. */
export function pickerForNextChoice(asked: SideInfo, locked: boolean): PickerKind {
  // A locked side can't change its list, so the unit is the only choice left.
  if (locked) return 'listUnit'
  const { edition, setup } = asked
  if (setup.source === 'roster') return listOfSide(asked) ? 'listUnit' : 'list'
  return getFactionData(edition, setup.factionId ?? '') ? 'sheet' : 'faction'
}

/** The detachments that the side can choose from, those it has, and their Enhancements. */
export function detachmentsOfSide(asked: SideInfo) {
  const list = asked.resolved?.side.force.roster
  const offered = offeredDetachments(
    getFactionData(asked.edition, list?.factionId ?? factionOfSide(asked) ?? ''),
    {},
  )
  // The chosen names are read from the resolved list and not from the setup. An unresolved side
  // therefore has none chosen and no Enhancements, although its detachments are already offered by
  // faction.
  const chosen = list?.detachmentNames ?? []
  const enhancements = enhancementOptions(offered.filter(({ name }) => chosen.includes(name)))
  return { offered, chosen, enhancements }
}

/**
 * Key of the option that takes the Enhancement away. It must differ from the key of every
 * Enhancement.
 */
const NONE = 'none'

interface Choice {
  title: string
  options: readonly PickOption[]
  chosen: readonly string[]
  /** What changes in the side's setup if an option is picked; undefined if it can't be picked. */
  pick: (key: string) => SideSetupPatch | undefined
  long?: boolean
  /**
   * If set, `chosen` holds all chosen detachments instead of at most one key.
   */
  several?: boolean
}

/**
 * A builder names at most one chosen key. `sidePickerContent` turns it into the array that
 * `Choice` needs.
 */
const CHOICES: Record<PickerKind, (asked: SideInfo) => Omit<Choice, 'chosen'> & { chosen?: string }> = {
  faction: ({ edition, setup }) => ({
    title: tr('Pick a Faction'),
    options: getEditionFactions(edition).map(({ id, name }) => ({
      key: id,
      label: name,
      colour: accentOnPage(Factions[id]?.accent ?? Palette.textMuted),
    })),
    chosen: setup.factionId,
    pick: sideFactionPatch,
  }),
  sheet: ({ edition, setup }) => ({
    title: tr('Pick a Unit'),
    options: (getFactionData(edition, setup.factionId ?? '')?.units ?? []).map(({ id, name, pricing }) => {
      // Only the first price tier is shown, counted as one model if it names no number. A
      // datasheet without prices gets no second line.
      const [tier] = pricing
      const sub = tier && joinedWithDots([modelsText(tier.models ?? 1), pointsText(tier.points)])
      return { key: id, label: name, sub }
    }),
    chosen: setup.unitId,
    pick: sideDatasheetPatch,
    long: true,
  }),
  list: ({ lists, setup }) => ({
    title: tr('Pick a List'),
    options: lists.map(({ id, name, factionId, factionName, colour }) => ({
      key: id,
      label: name,
      sub: tg(factionName),
      colour: accentOnPage(listTheme(factionId, colour).accent),
    })),
    chosen: setup.rosterId,
    pick: sideListPatch,
  }),
  listUnit: (asked) => {
    const list = listOfSide(asked)
    const clusters = list ? clusterByAttachment(list, list.units) : []
    return {
      title: tr('Pick a Unit'),
      options: clusters.map((cluster) => {
        // The unit that is led stands last in its cluster, behind those attached to it; a unit on
        // its own is a cluster of one. With a Warboss attached to Boyz, the option has the key and
        // label of the Boyz, and the Warboss appears in the second line.
        const unit = cluster.at(-1)!
        const others = attachedGroups(list!, cluster.slice(0, -1)).map(
          ({ label, units }) => `${label} ${units.map(({ name }) => tg(name)).join(', ')}`,
        )
        // The price covers the whole cluster, since picking the option brings the attached units
        // along.
        const points = cluster.reduce((sum, member) => sum + unitPointsInRoster(list!, member), 0)
        return { key: unit.uid, label: unit.name, sub: joinedWithDots([...others, pointsText(points)]) }
      }),
      // If the chosen unit is a leader, mark the unit that it leads: both are one option.
      chosen: asked.resolved?.side.force.units[0].entry.uid ?? asked.setup.unitUid,
      pick: sideUnitFromListPatch,
      long: clusters.length > 20,
    }
  },
  detachment: (asked) => {
    const { offered, chosen } = detachmentsOfSide(asked)
    return {
      title: tr('Detachment'),
      options: offered.map((row) => {
        // With two detachments of 1 point chosen, one of 2 points is locked, as 1 + 1 + 2 exceeds
        // the limit of 3. A chosen detachment is never locked, so it can still be taken off.
        const locked = exceedsDetachmentPoints(chosen, row, offered)
        const v2 = locked ? tr(' · over the budget') : ''
        return {
          key: row.name,
          label: row.name,
          sub: tr('{v} DP{v2}', { v: detachmentPoints(row), v2 }),
          locked,
        }
      }),
      pick: (name) => {
        const tapped = offered.find((row) => row.name === name)
        const next = tapped && toggledDetachment(chosen, tapped, offered)
        // An unknown name or a detachment over the budget gives undefined. An empty array, left
        // after the last detachment is taken off, is truthy and still becomes a patch.
        return next && sideDetachmentsPatch(next)
      },
      several: true,
    }
  },
  enhancement: (asked) => {
    const { enhancements } = detachmentsOfSide(asked)
    const { resolved } = asked
    // The setup stores an Enhancement as a name and a detachment, so both are needed to find its
    // key again.
    const from = resolved?.side.force.units[0].entry.enhancementDetachment
    return {
      title: tr('Enhancement'),
      options: [
        { key: NONE, label: tr('None') },
        ...enhancements.map(({ key, name, from: detachment, points, pointsTbd, twin }) => ({
          key,
          label: name,
          sub: joinedWithDots([
            twin && tg(detachment),
            pointsTbd ? tr('pts TBD') : tr('+{points} pts', { points: points ?? 0 }),
          ]),
        })),
      ],
      chosen: enhancementOptionKey(enhancements, pickShown(resolved?.side), from) ?? NONE,
      pick: (key) => {
        // `NONE` matches no Enhancement, so the name becomes `NO_PICK`. That keeps a deliberate
        // "none" apart from undefined, which removes the field from the setup.
        const picked = enhancements.find((option) => option.key === key)
        return { enhancementName: picked?.name ?? NO_PICK, enhancementDetachment: picked?.from }
      },
    }
  },
}

export function sidePickerContent(kind: PickerKind, asked: SideInfo): Choice {
  const { chosen, ...choice } = CHOICES[kind](asked)
  const several = choice.several ? detachmentsOfSide(asked).chosen : []
  // Without a single chosen key the result is the list of detachments or an empty array, never an
  // array that holds undefined.
  return { ...choice, chosen: chosen === undefined ? several : [chosen] }
}
