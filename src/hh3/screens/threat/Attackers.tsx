import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { hh3ThemeForMode } from '@/theme/hh3Banners'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { AttackerRow, AttackerRowButton } from '@/ui/simulator/AttackerRow'
import { Text } from '@/ui/Text'
import type { HH3SequenceResult } from '../../threat/sequence'
import { twoDecimals } from './ResultPanel'

interface AttackersProps {
  rows: readonly { faction: string; unitName?: string; weaponLabel?: string }[]
  /** Undefined while there is no target. */
  sequence?: HH3SequenceResult
  editing: number
  onEdit: (at: number) => void
  onRemove: (at: number) => void
  onEarlier: (at: number) => void
}

/** Lists several attackers, in the order in which they attack. */
export function Attackers({ rows, sequence, editing, onEdit, onRemove, onEarlier }: AttackersProps) {
  return (
    <Panel accent title={tr('Attackers')} headerRight={sequence && unitOf(sequence)}>
      <View style={rowStyles.column}>
        <View accessibilityRole="radiogroup">
          {rows.map(({ faction, unitName, weaponLabel }, at) => {
            const step = sequence?.steps[at]
            const label = unitName
              ? [unitName, weaponLabel].flatMap((name) => (name ? [tg(name)] : [])).join(' · ')
              : tr('Choose a Unit')
            return (
              <AttackerRow
                key={at}
                number={at + 1}
                label={label}
                accent={hh3ThemeForMode(faction).accent}
                selected={at === editing}
                muted={!step || step.idle}
                figure={step && (step.idle ? tr('Nothing left') : twoDecimals(step.lost))}
                onPress={() => onEdit(at)}
              >
                {at > 0 && (
                  <AttackerRowButton
                    icon="chevron-down"
                    upsideDown
                    label={tr('Move {name} earlier', { name: label })}
                    onPress={() => onEarlier(at)}
                  />
                )}
                <AttackerRowButton
                  icon="close"
                  label={tr('Remove {name}', { name: label })}
                  onPress={() => onRemove(at)}
                />
              </AttackerRow>
            )
          })}
        </View>
        {sequence && (
          <View style={rowStyles.row}>
            <Text variant="label" style={rowStyles.name}>
              {tr('All Together')}
            </Text>
            <Text variant="mono">{`${twoDecimals(sequence.lost)} / ${sequence.start}`}</Text>
          </View>
        )}
        <Text variant="caption" tone="muted">
          {tr(
            'They attack in this order, each at what the ones before it left. Once the target is destroyed, the rest have nothing to attack.',
          )}
        </Text>
      </View>
    </Panel>
  )
}

const unitOf = ({ vehicle }: HH3SequenceResult) => (vehicle ? tr('Hull Points') : tr('Models Slain'))
