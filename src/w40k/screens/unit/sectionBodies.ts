import type { ReactNode } from 'react'
import { AbilityPanel, ForceRulePanel } from './AbilityPanels'
import { CanLeadPanel, LedUnitPanel } from './AttachPanels'
import { CrusadeSection } from './CrusadeSection'
import { KeywordPanel, RulesInPlayPanel } from './KeywordPanels'
import { BattlegearPanel, LoadoutPanel, PointsPanel } from './KitPanels'
import { NotesSection } from './NotesSection'
import { OptionsSection } from './OptionsSection'
import { ProfilePanel } from './ProfilePanel'
import { RulesUpdateBox } from './RulesUpdateBox'
import { SpawnedUnitPanel } from './SpawnedUnitPanel'
import { StratagemPanel } from './StratagemPanel'
import type { SectionKey } from './sections'
import type { SectionProps } from './sheet'
import { ThreatBox } from './ThreatBox'
import { WeaponPanels } from './WeaponPanels'

/** The component for each section. */
export const SECTION_BODIES: Readonly<Record<SectionKey, (props: SectionProps) => ReactNode>> = {
  threat: ThreatBox,
  update: RulesUpdateBox,
  table: SpawnedUnitPanel,
  profile: ProfilePanel,
  weaponsByModel: LoadoutPanel,
  points: PointsPanel,
  leading: LedUnitPanel,
  weapons: WeaponPanels,
  battlegear: BattlegearPanel,
  abilities: AbilityPanel,
  forceRules: ForceRulePanel,
  notes: NotesSection,
  crusade: CrusadeSection,
  stratagems: StratagemPanel,
  keywords: KeywordPanel,
  options: OptionsSection,
  rules: RulesInPlayPanel,
  lead: CanLeadPanel,
}
