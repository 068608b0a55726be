import { WargearOptionsPanel } from './options/WargearOptionsPanel'
import { optionsOf, type SectionProps } from './sheet'

export function OptionsSection({ sheet, hold }: SectionProps) {
  const view = optionsOf(sheet.unit)
  return view ? <WargearOptionsPanel view={view} hold={hold} /> : null
}
