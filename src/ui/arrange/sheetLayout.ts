/*
 * Adds folded sections to the general arrangement of a screen, for datasheets. Stored data of
 * unknown shape enters through `normalizeSheetLayout`, and `sheetLayoutToSave` decides on the way
 * out whether there is anything to keep. The section table of the game system sets which keys are
 * valid and what counts as the usual order.
 */
import { type Arrangement, isDefaultArrangement, normalizeArrangement, validStoredKeys } from './arrangement'

/** The arrangement of a datasheet's sections, and which of them are folded. */
export interface SheetLayout extends Arrangement {
  folded: string[]
}

/** The sections of a datasheet, in their usual order. */
export const SHEET_SECTIONS_40K = [
  'threat',
  'update',
  'table',
  'profile',
  'weaponsByModel',
  'points',
  'leading',
  'weapons',
  'battlegear',
  'abilities',
  'forceRules',
  'notes',
  'crusade',
  'stratagems',
  'keywords',
  'options',
  'rules',
  'lead',
] as const

export type SheetSection = (typeof SHEET_SECTIONS_40K)[number]

/** The sections by game system. */
const SECTIONS = { '11e': SHEET_SECTIONS_40K } as const
export type DatasheetGameSystem = keyof typeof SECTIONS

export function normalizeSheetLayout(stored: unknown, system: DatasheetGameSystem): SheetLayout {
  const keys = SECTIONS[system]
  // `Object` turns null and undefined into an empty object, so reading `folded` can't throw.
  const { folded } = Object(stored) as { folded?: unknown }
  return { ...normalizeArrangement(stored, keys), folded: validStoredKeys(folded, keys) }
}

const isDefaultSheetLayout = (layout: SheetLayout, system: DatasheetGameSystem): boolean =>
  layout.folded.length === 0 && isDefaultArrangement(layout, SECTIONS[system])

export const sheetLayoutToSave = (
  layout: SheetLayout,
  system: DatasheetGameSystem,
): SheetLayout | undefined => (isDefaultSheetLayout(layout, system) ? undefined : layout)

/**
 * Order and hidden keys come from the second argument, while the folded ones stay.
 */
export const withArrangement = ({ folded }: SheetLayout, { order, hidden }: Arrangement): SheetLayout => ({
  order,
  hidden,
  folded,
})
