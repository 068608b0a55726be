import { View } from 'react-native'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { Tick } from '@/ui/Tick'
import type { HH3Model, HH3Unit, HH3Upgrade } from '../../data/records'
import { HH3RuleChips } from '../../datasheets/RuleChips'
import { type HH3OfferContext, unitCtx, upgradeOpen } from '../../lists/gates'
import { subUnitEntries } from '../../lists/modelCounts'
import type { GroupOffer } from '../../lists/offers'
import { dropLeftoverPick, leftoverPicks, toggleUpgrade } from '../../lists/picks'
import type { HH3FillConfig } from '../../lists/records'
import type { EditConfig } from './editConfig'
import { OptionGroup } from './OptionGroup'
import { priceOf, RowFrame } from './OptionRow'
import { CrewPanel, isSubUnitCountVariable } from './sizePanels'

/** Upgrades that the player can simply take or leave: they aren't fixed, and have no options of their own. */
export function optionalUpgrades(unit: HH3Unit, context: HH3OfferContext): HH3Upgrade[] {
  const here = unitCtx(context, unit.models)
  return (unit.upgrades ?? []).filter(
    (upgrade) =>
      !upgrade.fixed && !upgrade.group && (upgrade.points || upgrade.weapon) && upgradeOpen(upgrade, here),
  )
}

interface WargearProps {
  unit: HH3Unit
  config: HH3FillConfig | undefined
  offers: readonly GroupOffer[]
  upgrades: readonly HH3Upgrade[]
  edit: EditConfig
}

/** All wargear that the unit may take: for its models and crews, from its advantage, and as a whole. */
export function Wargear(props: WargearProps) {
  const { unit, config, offers, upgrades, edit } = props
  useThemeRepaint()
  const of = (scope: GroupOffer['scope'], owner?: string) =>
    offers.filter((offer) => offer.scope === scope && (owner === undefined || offer.owner === owner))
  const groups = (list: readonly GroupOffer[]) =>
    list.map((offer) => <OptionGroup key={offer.key} unit={unit} config={config} offer={offer} edit={edit} />)
  const ofUnit = of('upgrade')
  return (
    <>
      {unit.models.map((model) => {
        const own = of('model', model.name)
        if (!own.length) return null
        const carried = carries(model)
        return (
          <Panel key={model.name} title={tg(model.name)}>
            <View style={styles.groups}>
              {carried && (
                <Text variant="bodySm" tone="secondary">
                  {tr('Carries {join}', { join: carried })}
                </Text>
              )}
              {groups(own)}
            </View>
          </Panel>
        )
      })}
      {subUnitEntries(unit).map(({ sub }) => {
        const own = of('sub', sub.name)
        return own.length || isSubUnitCountVariable(sub) ? (
          <CrewPanel key={sub.name} unit={unit} config={config} edit={edit} sub={sub}>
            {groups(own)}
          </CrewPanel>
        ) : null
      })}
      {of('advantage').map((offer) => (
        <Panel key={offer.key} title={tr('Prime Benefit: {owner}', { owner: tg(offer.owner) })}>
          {groups([offer])}
        </Panel>
      ))}
      {ofUnit.length > 0 && (
        <Panel title={tr('Unit Options')}>
          <View style={styles.groups}>{groups(ofUnit)}</View>
        </Panel>
      )}
      {upgrades.length > 0 && <Upgrades {...props} />}
      <Leftovers {...props} />
    </>
  )
}

const carries = (model: HH3Model): string =>
  (model.fixedWeapons ?? []).map((weapon) => tg(weapon.name)).join(', ')

const Upgrades = ({ config, upgrades, edit }: WargearProps) => (
  <Panel title={tr('Unit Upgrades')}>
    <View style={styles.rows}>
      {upgrades.map((upgrade) => {
        const { name, weapon } = upgrade
        const on = ownPropertyOf(config?.upgrades, name) === true
        return (
          <RowFrame
            key={name}
            name={tg(name)}
            on={on}
            price={priceOf(upgrade)}
            role="checkbox"
            onPress={() => edit((now) => toggleUpgrade(now, name))}
            control={<Tick on={on} />}
          >
            {weapon && <HH3RuleChips weapon={weapon} />}
          </RowFrame>
        )
      })}
    </View>
  </Panel>
)

/** Lists wargear that was picked earlier but is no longer offered, so that the player can remove it. */
function Leftovers({ unit, config, offers, upgrades, edit }: WargearProps) {
  const options = new Map(offers.map(({ key, choosable }) => [key, choosable]))
  const left = leftoverPicks(unit, config, { options, upgrades })
  if (!left.length) return null
  return (
    <Panel title={tr('No Longer Offered')}>
      <View style={styles.rows}>
        {left.map((item) => (
          <RowFrame
            key={`${item.owner} ${item.name}`}
            on
            name={item.owner === undefined ? tg(item.name) : `${tg(item.owner)} · ${tg(item.name)}`}
            role="checkbox"
            onPress={() => edit((now) => dropLeftoverPick(now, item))}
            control={<Tick on />}
          />
        ))}
      </View>
    </Panel>
  )
}

/** Shown instead of choices if the datasheet leaves none. */
export function FixedLoadout({ unit }: { unit: HH3Unit }) {
  useThemeRepaint()
  return (
    <Panel title={tr('Fixed Loadout')}>
      <View style={styles.rows}>
        {unit.models.map((model) => {
          const join = carries(model)
          return (
            <Text key={model.name}>
              {tg(model.name)}
              {join && tr(' carries {join}', { join })}
            </Text>
          )
        })}
        <Text variant="caption" tone="muted">
          {tr('Every choice on this datasheet is fixed. The full datasheet lists its weapons and rules.')}
        </Text>
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({ groups: { gap: Spacing.three }, rows: { gap: Spacing.one + 2 } }))
