import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Stepper } from '@/ui/Stepper'
import { Text } from '@/ui/Text'
import type { HH3SubUnit, HH3Unit } from '../../data/records'
import {
  modelCount,
  modelMaxCount,
  modelMinCount,
  modelStepMax,
  modelStepMin,
  subModelCount,
  subUnitCount,
  subUnitMaxCount,
  subUnitMinCount,
} from '../../lists/modelCounts'
import { setSubUnitCount } from '../../lists/optionGroups'
import { setModelCount } from '../../lists/picks'
import type { HH3FillConfig } from '../../lists/records'
import { unitMinCost } from '../../lists/unitCost'
import type { EditConfig } from './editConfig'

interface SizeProps {
  unit: HH3Unit
  config: HH3FillConfig | undefined
  edit: EditConfig
}

export const modelsWithSizes = (unit: HH3Unit) =>
  unit.models.filter((model) => modelMaxCount(model) > modelMinCount(model))

export const crewHasSizes = (sub: HH3SubUnit) => subUnitMaxCount(sub) > subUnitMinCount(sub)

/** How many of each model the unit has. */
export function SquadSize({ unit, config, edit }: SizeProps) {
  useThemeRepaint()
  const models = modelsWithSizes(unit)
  if (!models.length) return null
  return (
    <Panel accent title={tr('Squad Size')}>
      <View style={styles.rows}>
        {models.map(({ name, points }) => {
          const count = modelCount(unit, config, name)
          const lo = modelStepMin(unit, config, name)
          const hi = modelStepMax(unit, config, name)
          return (
            <View key={name} style={styles.row}>
              <View style={styles.texts}>
                <Text variant="subheading">{tg(name)}</Text>
                <Text variant="caption" tone="muted">
                  {tr('{lo}-{hi} · {points} pts each', { lo, hi, points: points ?? 0 })}
                </Text>
              </View>
              <Text variant="mono" tone="secondary">
                {count * (points ?? 0)}
              </Text>
              <Stepper
                name={tg(name)}
                value={count}
                min={lo}
                max={hi}
                onChange={(next) => edit((now) => setModelCount(now, name, next))}
              />
            </View>
          )
        })}
      </View>
    </Panel>
  )
}

/** A crew of the unit: how often it is there, and what it may take. */
export function CrewPanel({
  unit,
  config,
  edit,
  sub,
  children,
}: SizeProps & { sub: HH3SubUnit; children: ReactNode }) {
  useThemeRepaint()
  const { name } = sub
  const count = subUnitCount(unit, config, name)
  const each = unitMinCost(sub)
  const named = `${count === 1 ? tr('One') : count} ${name.toLowerCase()}${count === 1 ? '' : 's'}`
  const members = sub.models.map((model) => `${subModelCount(model)}× ${model.name}`)
  return (
    <Panel title={tg(name)}>
      <View style={styles.groups}>
        <View style={styles.row}>
          <View style={styles.texts}>
            <Text variant="bodySm">{each > 0 ? named + tr(', {each} pts each', { each }) : named}</Text>
            {members.length > 0 && (
              <Text variant="caption" tone="muted">
                {tr('Each is {join}', { join: members.join(', ') })}
              </Text>
            )}
          </View>
          {crewHasSizes(sub) && (
            <Stepper
              name={tg(name)}
              value={count}
              min={subUnitMinCount(sub)}
              max={subUnitMaxCount(sub)}
              onChange={(next) => edit((now) => setSubUnitCount(unit, now, name, next))}
            />
          )}
        </View>
        {children}
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  rows: { gap: Spacing.two },
  groups: { gap: Spacing.three },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  texts: { flex: 1, minWidth: 0 },
}))
