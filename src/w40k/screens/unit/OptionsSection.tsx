/*
 * Shows the unit's wargear options, or nothing if wargearOptionsOf returns no view for it.
 */
import { WargearOptionsPanel } from './options/WargearOptionsPanel'
import { type SectionProps, wargearOptionsOf } from './sheet'

export function OptionsSection({ sheet, hold }: SectionProps) {
  const view = wargearOptionsOf(sheet.unit)
  return view ? <WargearOptionsPanel view={view} hold={hold} /> : null
}
