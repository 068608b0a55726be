/*
 * Offers only those circumstances of an attack that affect the chosen weapon mode, as switches
 * plus a stepper for models under a template or marker. `hh3LiveToggles` decides which apply, and
 * each change goes out as a single field for the caller to merge into its toggles.
 */
import { View } from 'react-native'
import { tr, trk } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { StepLine } from '@/ui/StepLine'
import type { HH3WeaponMode } from '../../data/records'
import { type HH3AttackToggles, type HH3DefenderProfile, modelsHitByTemplate } from '../../threat/resolver'
import { type HH3AttackSwitch, hh3LiveToggles } from '../../threat/weapons'

/**
 * Fixes the order of the pills, whatever order the live set has. The labels are only marked for
 * translation here and translated when drawn, so they follow the current language.
 */
const SWITCHES: readonly { key: HH3AttackSwitch; label: string }[] = [
  { key: 'snapShots', label: trk('Snap Shots') },
  { key: 'stationary', label: trk('Stationary') },
  { key: 'charged', label: trk('Charged') },
  { key: 'forceActive', label: trk('Force Active') },
  { key: 'meltaRange', label: trk('Melta Range') },
  { key: 'outnumbered', label: trk('Outnumbered') },
]

interface SituationPanelProps {
  mode: HH3WeaponMode
  toggles: HH3AttackToggles
  defender?: HH3DefenderProfile
  onChange: (fields: HH3AttackToggles) => void
}

/** Switches for the circumstances of the attack that matter for its weapon. */
export function SituationPanel({ mode, toggles, defender, onChange }: SituationPanelProps) {
  const { switches, coverage } = hh3LiveToggles(mode)
  // A weapon that none of the circumstances affect gets no panel at all, rather than an empty one.
  // The stepper's value and its upper limit both pass through `modelsHitByTemplate`, so they obey
  // the same rule for the current defender.
  if (!switches.size && !coverage) return null
  return (
    <Panel accent title={tr('Situation')}>
      <View style={rowStyles.column}>
        <View style={rowStyles.pills}>
          {SWITCHES.filter(({ key }) => switches.has(key)).map(({ key, label }) => (
            <Pill
              key={key}
              role="switch"
              label={tr(label)}
              on={Boolean(toggles[key])}
              onPress={() => onChange({ [key]: !toggles[key] })}
            />
          ))}
        </View>
        {coverage && (
          <StepLine
            label={coverage === 'template' ? tr('Models under the template') : tr('Models under the marker')}
            value={modelsHitByTemplate(defender, toggles.modelsUnderTemplate)}
            least={1}
            most={modelsHitByTemplate(defender, 15)}
            onChange={(modelsUnderTemplate) => onChange({ modelsUnderTemplate })}
          />
        )}
      </View>
    </Panel>
  )
}
