/*
 * Turns wargear records into flat lists of keyed elements, which GradualColumn takes as its
 * pieces. There are two routes: the printed one narrows groups and upgrades to what a legion may
 * take, and the chosen one shows the lines that configuredLoadout works out for a unit in a force.
 * Models and upgrades of crews pass through the same helpers as those of the unit itself. Because
 * everything ends up in one flat list, the keys are put together from the names and positions of
 * the levels above.
 */
import { type ReactElement, type ReactNode, useMemo } from 'react'
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { HH3Model, HH3OptionGroup, HH3Unit, HH3Upgrade } from '../../data/records'
import { gateAllows, type HH3OfferContext, upgradeOpen } from '../../lists/gates'
import { hh3GroupHidden } from '../../lists/hiddenGroups'
import { blockTitle, configuredLoadout } from '../../lists/loadout'
import { modelMaxCount, modelMinCount } from '../../lists/modelCounts'
import { optionsHeading } from '../../lists/optionGroups'
import type { HH3FillConfig } from '../../lists/records'
import { GradualColumn } from './GradualColumn'
import { OptionBox, OptionTags, PrintedOption, WeaponBlock } from './WeaponBlock'

/** "2" or "2-5". */
const rangeText = (min: number, max: number) => (min === max ? `${max}` : `${min}-${max}`)

/* ---- As printed ---- */

/** The group with only the options that the legion may take; undefined if there are none. */
function groupForLegion(group: HH3OptionGroup, legion: string | undefined): HH3OptionGroup | undefined {
  // A hidden group, or one closed to the legion, is dropped whole before its options are looked
  // at. Callers handle the undefined result.
  if (hh3GroupHidden(group) || !gateAllows(group, legion)) return
  // The result is a copy with fewer options, so the shared record stays as it is. Its `default` is
  // copied unchanged and may name an option that was filtered out.
  const options = group.options.filter((option) => gateAllows(option, legion))
  return options.length > 0 ? { ...group, options } : undefined
}

/** How many of the group's options may be taken. */
function limitsOf({ min = 0, max, unitMax, unitPer, unitPerAdd = 1 }: HH3OptionGroup): string {
  // A group with `max` 2 and no `min` gives "pick 0-2", and one with both at 1 gives "pick 1". If
  // `unitPer` is 5 and `unitPerAdd` is missing, the result is "1 per 5 models". Several limits can
  // apply together.
  const limits = [
    max !== undefined && tr('pick {v}', { v: rangeText(min, max) }),
    unitMax !== undefined && tr('max {unitMax} in unit', { unitMax }),
    unitPer !== undefined && tr('{v} per {unitPer} models', { v: unitPerAdd, unitPer }),
  ]
  // Each limit brings its own separator, so the text can be added straight to a heading, and
  // without limits it is empty.
  return limits
    .filter(Boolean)
    .map((limit) => `  ·  ${limit}`)
    .join('')
}

/**
 * The option is spread after the group's `subTypeGate`, so the group's value is a default that an
 * option's own value replaces.
 */
const optionsOf = (key: string, { default: usual, options, subTypeGate }: HH3OptionGroup): ReactElement[] =>
  options.map((option) => (
    <PrintedOption
      key={`${key} ${option.name}`}
      option={subTypeGate ? { subTypeGate, ...option } : option}
      usual={option.name === usual}
    />
  ))

/**
 * Whether the group offers nothing but the weapon that the model already has. For example, most Legions can't exchange
 * a Siege Breaker's thunder hammer.
 */
const offersOnlyDefault = ({ default: usual, options: [only, ...others] }: HH3OptionGroup) =>
  others.length === 0 && !!only?.weapon && only.name === usual

/** A model's wargear: what it carries, and what it may take. */
function modelPieces(key: string, model: HH3Model, legion: string | undefined): ReactElement[] {
  const { name, points, weaponGroups = [] } = model
  // The legion's filter must come before the split below: a group of three options may shrink to
  // its default alone and then no longer offers a choice.
  const open = weaponGroups.flatMap((group) => groupForLegion(group, legion) ?? [])
  const groups = open.filter((group) => !offersOnlyDefault(group))
  // The weapon of a group without a real choice joins the fixed weapons, so it is listed as
  // something the model carries and not under a heading for options.
  const kept = open
    .filter(offersOnlyDefault)
    .flatMap(({ options }) => options.flatMap(({ weapon }) => weapon ?? []))
  const fixedWeapons = [...(model.fixedWeapons ?? []), ...kept]
  // Without wargear even the name is left out, so no heading stands above nothing.
  if (!fixedWeapons.length && !groups.length) return []
  return [
    <Head key={key} name={tg(name)}>
      <Tag small accent label={`×${rangeText(modelMinCount(model), modelMaxCount(model))}`} />
      {points ? <Tag small label={`${points}${tr('/model')}`} /> : null}
    </Head>,
    ...fixedWeapons.map((weapon, at) => {
      const { wargearText, modes } = weapon
      // Used for a weapon that has no profile lines but is described in words. Such a weapon also
      // gets a label, because `some` is false for an empty list.
      const inWords = !modes.length && wargearText
      // A profile without a name of its own shows the weapon's name, so no label is needed above it. One with its own
      // name, such as "Maximal", needs the label.
      const isNamed = modes.some(({ mode }) => mode === undefined)
      return (
        <View key={`${key} fixed ${at}`} style={styles.fixed}>
          <WeaponBlock weapon={weapon} label={isNamed ? undefined : tg(weapon.name)} />
          {inWords && <RulesText variant="caption" tone="muted" text={wargearText} />}
        </View>
      )
    }),
    ...groups.flatMap((group, at) => {
      // A lone default with a weapon has already moved to the fixed weapons, so the check below
      // catches, for example, a lone default without one. A group that has no default keeps its
      // heading.
      const options = optionsOf(`${key} ${at}`, group)
      // Leave out the heading if nothing can replace the default.
      if (!group.requiresOption && group.options.every(({ name }) => name === group.default)) return options
      return [
        <Text key={`${key} group ${at}`} variant="label" tone="muted" style={styles.group}>
          {optionsHeading(group.name) + limitsOf(group)}
        </Text>,
        ...options,
      ]
    }),
  ]
}

/**
 * Serves the unit's upgrades and those of its crews. `key` tells the lists apart, since two of
 * them may contain an upgrade of the same name.
 */
function upgradePieces(key: string, upgrades: readonly HH3Upgrade[], legion: string | undefined) {
  return upgrades.flatMap((upgrade): ReactElement[] => {
    const { name, points, weapon, fixed } = upgrade
    const group = upgrade.group && groupForLegion(upgrade.group, legion)
    // An upgrade must be open to the legion and have something to show: a price, a weapon, a fixed
    // mark or a group. One whose sole content is a group disappears if the legion may take none of
    // the group's options.
    if (!upgradeOpen(upgrade, { legion }) || !(points || weapon || fixed || group)) return []
    return [
      <OptionBox
        key={`${key} ${name}`}
        name={tg(name)}
        weapon={weapon}
        wargearText={weapon?.wargearText}
        tags={<OptionTags option={upgrade} mark={fixed && tr('Always')} />}
      >
        {group && optionsOf(name, group)}
      </OptionBox>,
    ]
  })
}

interface PrintedProps {
  unit: HH3Unit
  /** The legion whose own wargear is shown. */
  legion: string | undefined
}

/** Everything that the datasheet lets the models choose from. */
export function PrintedWargear({ unit, legion }: PrintedProps) {
  const pieces = useMemo(() => {
    // Crews get a larger heading, followed by their models and then their upgrades. The crew's
    // name is part of the models' keys, so a crew model named like one of the unit's own doesn't
    // clash with it.
    const crews = (unit.subUnits ?? []).flatMap((sub): ReactElement[] => {
      const { name, min = 1, max = 1, points } = sub
      return [
        <View key={`sub ${name}`} style={styles.head}>
          <Text variant="heading">{tg(name)}</Text>
          <Tag small accent label={`×${min}-${max}`} />
          {points ? <Tag small label={tr('{points} pts', { points })} /> : null}
        </View>,
        ...sub.models.flatMap((model) => modelPieces(`${name} ${model.name}`, model, legion)),
        ...upgradePieces(name, sub.upgrades ?? [], legion),
      ]
    })
    return [...unit.models.flatMap((model) => modelPieces(model.name, model, legion)), ...crews]
  }, [unit, legion])
  // Looks at the records before the legion's filter. If the unit's models have weapon groups but
  // the legion may take none of them, the panel still appears, without pieces; it is left out if
  // the models have no wargear at all.
  const armed = ({ fixedWeapons, weaponGroups }: HH3Model) => fixedWeapons?.length || weaponGroups?.length
  if (!pieces.length && !unit.models.some(armed)) return null
  return (
    <Panel accent collapsible title={tr('Wargear And Options')}>
      <GradualColumn pieces={pieces} />
    </Panel>
  )
}

export function UnitUpgrades({ unit, legion }: PrintedProps) {
  // Takes the unit's own upgrades; those of the crews are listed with the crews in PrintedWargear.
  const pieces = useMemo(() => upgradePieces('upgrade', unit.upgrades ?? [], legion), [unit, legion])
  if (!pieces.length) return null
  return (
    <Panel accent collapsible title={tr('Unit Upgrades')}>
      <GradualColumn pieces={pieces} />
    </Panel>
  )
}

/* ---- Wargear chosen for a unit in a force ---- */

interface ChosenProps {
  unit: HH3Unit
  config: HH3FillConfig | undefined
  context: HH3OfferContext
}

/** What the unit carries in its force. */
export function ChosenLoadout({ unit, config, context }: ChosenProps) {
  // The blocks are already resolved from the unit, its configuration and the context, so no legion
  // filter is needed here.
  const blocks = configuredLoadout(unit, config, context)
  if (!blocks.length) return null
  return (
    <Panel accent title={tr('Chosen Loadout')}>
      <GradualColumn
        pieces={blocks.flatMap((block, at) => {
          // The number of models is multiplied by the number of crews: 3 models in each of 2 crews
          // show "×6". A count of 0 gets no tag.
          const { count, subCount = 1, lines } = block
          // The heading's key is the block's position, such as 0, and the lines add their own,
          // such as "0 0", so they stay distinct in the flat list.
          return [
            <Head key={at} name={blockTitle(block)}>
              {count > 0 && <Tag small accent label={`×${count * subCount}`} />}
            </Head>,
            ...lines.map(({ name, count: held = 1, weapon, wargearText, isDefault }, line) => (
              <OptionBox
                key={`${at} ${line}`}
                name={held > 1 ? `${held}× ${tg(name)}` : tg(name)}
                weapon={weapon}
                wargearText={wargearText}
                usual={isDefault}
              />
            )),
          ]
        })}
      />
    </Panel>
  )
}

/** The name of a model above its wargear. */
function Head({ name, children }: { name: string; children: ReactNode }) {
  // The bar takes its colour from the surrounding faction theme while rendering; its size is in
  // the sheet.
  const { accent } = useFactionTheme().faction
  return (
    <View style={styles.head}>
      <View style={[styles.bar, { backgroundColor: accent }]} />
      <Text variant="subheading" accessibilityRole="header" style={styles.name}>
        {name}
      </Text>
      {children}
    </View>
  )
}

/**
 * The name may shrink, so a long one wraps and leaves room in the row for the tags beside it.
 */
const styles = themedSheet(() => ({
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, marginTop: Spacing.one },
  bar: { width: 4, height: 14, borderRadius: 2 },
  name: { flexShrink: 1 },
  fixed: { gap: Spacing.half },
  group: { marginTop: Spacing.one, letterSpacing: 1 },
}))
