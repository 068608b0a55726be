import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Stepper } from '@/ui/Stepper'
import { Text } from '@/ui/Text'
import type { HH3Model, HH3SubUnit, HH3Unit } from '../../data/records'
import {
  modelCount,
  modelMaxCount,
  modelMinCount,
  modelPoolOf,
  modelStepMax,
  modelStepMin,
  subUnitCount,
  subUnitMaxCount,
  subUnitMinCount,
  subUnitModelCount,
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

/** Models whose number can be changed, or has to be corrected after a data update. */
export const modelsWithSizes = (unit: HH3Unit, config: HH3FillConfig | undefined) =>
  unit.models.filter((model) => {
    const least = modelMinCount(model)
    return modelMaxCount(model) > least || modelCount(unit, config, model.name) !== least
  })

/**
 * The lowest number that can be set. In a unit of fixed size, one model has to go before another can take its place, so
 * the unit may be too small for a moment.
 */
function leastCount(unit: HH3Unit, config: HH3FillConfig | undefined, model: HH3Model): number {
  const { min, max } = modelPoolOf(unit, model.name) ?? {}
  return min && min === max ? modelMinCount(model) : modelStepMin(unit, config, model.name)
}

export const isSubUnitCountVariable = (sub: HH3SubUnit) => subUnitMaxCount(sub) > subUnitMinCount(sub)

/** How many of each model the unit has. */
export function SquadSize({ unit, config, edit }: SizeProps) {
  useThemeRepaint()
  const models = modelsWithSizes(unit, config)
  if (!models.length) return null
  return (
    <Panel accent title={tr('Squad Size')}>
      <View style={styles.rows}>
        {models.map((model) => {
          const { name, points } = model
          const count = modelCount(unit, config, name)
          const lo = leastCount(unit, config, model)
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

/** Panel for the crews of a unit such as a Rapier Battery: how many it has, and their options. */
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
  const named = `${count}× ${tg(name)}`
  const members = sub.models.map((model) => `${subUnitModelCount(model)}× ${tg(model.name)}`)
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
          {isSubUnitCountVariable(sub) && (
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
