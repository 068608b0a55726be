import { memo } from 'react'
import { StyleSheet } from 'react-native'
import { groupBy } from '@/basics/grouping'
import { tr, trc } from '@/i18n/tr'
import type { ThreatSituation } from '@/prefs/threatMemory'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Pill } from '@/ui/Pill'
import { Text } from '@/ui/Text'
import type { EffectToggle } from '@/w40k/threat/offers'
import type { ThreatPhase } from '@/w40k/threat/records'
import type { ThreatRun } from '@/w40k/threat/run'
import type { SituationFlag } from './patches'
import { SwitchGroup } from './SwitchGroup'
import { ruleSwitchText } from './texts'

const noEffect = () => ` · ${tr('No Effect')}`

interface SwitchProps {
  /** Passed to `onPress` and `onHold`. */
  id: string
  label: string
  tag?: string
  on: boolean
  /** Set if the simulator leaves the rule out of the calculation: a tap then shows its text. */
  dim?: boolean
  onPress: (id: string) => void
  onHold?: (id: string) => void
}

/** Memoised, since a side has dozens of switches. */
const Switch = memo(function Switch({ id, label, tag, on, dim, onPress, onHold }: SwitchProps) {
  useThemeRepaint()
  return (
    <Pill
      role={dim ? 'button' : 'switch'}
      label={label}
      tag={tag}
      on={on}
      dim={dim}
      lines={undefined}
      onPress={() => onPress(id)}
      onLongPress={onHold && (() => onHold(id))}
    />
  )
})

// ---- Switches for the situation of an attack, such as "Half Range" ----

interface Flag {
  flag: SituationFlag
  label: () => string
  /** Whether the flag is offered at the moment. If missing, it always is. */
  asked?: (now: { situation: ThreatSituation; phase: ThreatPhase }) => boolean
}

const FLAGS: readonly Flag[] = [
  { flag: 'halfRange', label: () => tr('Half Range') },
  { flag: 'stationary', label: () => tr('Stationary') },
  { flag: 'advanced', label: () => tr('Advanced') },
  { flag: 'fellBack', label: () => tr('Fell Back') },
  { flag: 'charged', label: () => tr('Charged') },
  { flag: 'noLineOfSight', label: () => tr('No Line of Sight') },
  {
    flag: 'indirectSpotter',
    label: () => tr('Spotter'),
    asked: ({ situation }) => Boolean(situation.noLineOfSight),
  },
  { flag: 'beyond12', label: () => tr('Beyond 12"') },
  { flag: 'engaged', label: () => tr('In Engagement') },
  { flag: 'overwatch', label: () => tr('Overwatch'), asked: ({ phase }) => phase === 'shooting' },
]

interface SituationProps {
  situation: ThreatSituation
  run: ThreatRun | null
  onFlag: (flag: string) => void
}

/** Switches for what the attacker did, and where it stands. */
export function AttackerSituation({
  situation,
  phase,
  run,
  onFlag,
}: SituationProps & { phase: ThreatPhase }) {
  const idle = run?.chargeAffects === false && situation.charged
  return (
    <SwitchGroup label={tr('Situation')}>
      {FLAGS.filter(({ asked }) => !asked || asked({ situation, phase })).map(({ flag, label }) => (
        <Switch
          key={flag}
          id={flag}
          label={label() + (flag === 'charged' && idle ? noEffect() : '')}
          on={Boolean(situation[flag])}
          onPress={onFlag}
        />
      ))}
    </SwitchGroup>
  )
}

export function DefenderSituation({ situation, run, onFlag }: SituationProps) {
  const stealth = run?.defender.stealthCover ?? false
  const on = Boolean(situation.defenderInCover) || stealth
  const idle = run?.coverAffects === false && on
  return (
    <SwitchGroup label={tr('Situation')}>
      <Switch
        id="defenderInCover"
        label={(stealth ? tr('In Cover (Stealth)') : tr('In Cover')) + (idle ? noEffect() : '')}
        on={on}
        onPress={onFlag}
      />
    </SwitchGroup>
  )
}

// ---- Rules, abilities and stratagems ----

export function effectKindTag({ support, ability, rule, cost }: EffectToggle): string {
  if (support) return trc('buff', 'Support')
  if (ability) return tr('Ability')
  return rule ? tr('Rule') : tr('{cost}CP', { cost })
}

interface TogglesProps {
  toggles: readonly EffectToggle[]
  onToggle: (name: string) => void
}

export function RuleSwitches({
  toggles,
  onToggle,
  onShowRule,
}: TogglesProps & { onShowRule: (name: string) => void }) {
  const active = toggles.filter((toggle) => toggle.active).length
  if (!toggles.length) return null
  return (
    <SwitchGroup
      label={tr('Rules & Stratagems')}
      trailing={active ? tr('{activeStrats} active', { activeStrats: active }) : undefined}
    >
      {toggles.map((toggle) => (
        <Switch
          key={toggle.name}
          id={toggle.name}
          label={
            ruleSwitchText(toggle.name) + (toggle.mathable ? '' : ' *') + (toggle.noEffect ? noEffect() : '')
          }
          tag={effectKindTag(toggle)}
          on={toggle.active}
          dim={!toggle.mathable}
          onPress={toggle.mathable ? onToggle : onShowRule}
          onHold={onShowRule}
        />
      ))}
      <Text variant="caption" tone="muted" style={styles.line}>
        {tr('Hold one to read its rule.')}
      </Text>
    </SwitchGroup>
  )
}

/** Modifiers set by hand, for rules that the app doesn't know and for trying things out. */
export function ModifierSwitches({ toggles, onToggle }: TogglesProps) {
  const active = toggles.filter((toggle) => toggle.active).length
  const byHand = active
    ? tr('{activeCustom} applied by hand', { activeCustom: active })
    : tr('applied by hand')
  return [...groupBy(toggles, ({ when }) => when ?? '')].map(([group, rows], at) => (
    <SwitchGroup
      key={group}
      label={tr('Modifiers · {group}', { group: tr(group) })}
      trailing={at ? undefined : byHand}
    >
      {rows.map((toggle) => (
        <Switch
          key={toggle.name}
          id={toggle.name}
          label={tr(toggle.effect) + (toggle.noEffect ? noEffect() : '')}
          on={toggle.active}
          onPress={onToggle}
        />
      ))}
    </SwitchGroup>
  ))
}

const styles = StyleSheet.create({ line: { flexBasis: '100%' } })
