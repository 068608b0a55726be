/*
 * Draws three panels about what a unit brings: the weapons of each group of models, the points for
 * each size, and the other wargear. The loadouts come from the members' state, and loadoutKey ties
 * each group to its losses in LoadoutCount. Destroyed members and used-up gear are faded rather
 * than removed, so the page keeps its layout during a battle. The points panel needs nothing but
 * the unit itself.
 */
import { StyleSheet, View } from 'react-native'
import { tierMakeupParts } from '@/collection/makeup'
import { RulesText } from '@/datasheets/RulesText'
import { tg, tgModel } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { isCompact } from '@/theme/appearance'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { loadoutKey } from '@/w40k/battle/rules/modelLosses'
import { modelLabel } from '@/w40k/datasheets/derived/options/wording'
import type { BattlegearItem } from '@/w40k/datasheets/derived/records'
import type { ModelLoadout } from '@/w40k/lists/loadout/instances'
import { tierOrder } from '@/w40k/lists/loadout/unitSizes'
import { gearAbility, LimitedUse, useLimitedUse } from './AbilityActions'
import { Faded, useDestroyedMembers } from './destroyedMembers'
import { LoadoutCount } from './MemberLosses'
import type { SectionProps, ShownDatasheet } from './sheet'

/** What each group of models carries, if there are several groups. */
export function LoadoutPanel({ sheet, hold }: SectionProps) {
  const isDestroyed = useDestroyedMembers(sheet)
  // The index must be the place in view.members, because isDestroyed and Loadout find the member
  // by it. It also starts the React key, since two members may carry the same loadout.
  return (
    <Panel title={tr('Weapons by model')} hold={hold}>
      <View style={styles.rows}>
        {sheet.view.members.flatMap(({ state }, at) =>
          state.modelLoadouts.map((loadout) => (
            <Faded key={`${at} ${loadoutKey(loadout)}`} when={isDestroyed(at)}>
              <Loadout sheet={sheet} at={at} loadout={loadout} />
            </Faded>
          )),
        )}
      </View>
    </Panel>
  )
}

function Loadout({ sheet, at, loadout }: { sheet: ShownDatasheet; at: number; loadout: ModelLoadout }) {
  const { count, ranged, melee, gear } = loadout
  const name = tgModel(modelLabel(loadout.name))
  // The count stands before the name only if it is above one: 5 models give '5× ' and the name, a
  // single model just the name. LoadoutCount shows this heading alone when it has no row of losses
  // for the group.
  return (
    <View style={styles.loadout}>
      <LoadoutCount
        sheet={sheet}
        at={at}
        loadout={loadoutKey(loadout)}
        name={name}
        head={<Text variant="subheading">{(count > 1 ? `${count}× ` : '') + name}</Text>}
      />
      <Carried label={tr('RANGED')} names={ranged} />
      <Carried label={tr('MELEE')} names={melee} />
      <Carried label={tr('WARGEAR')} names={gear} />
    </View>
  )
}

function Carried({ label, names }: { label: string; names: readonly string[] }) {
  // A group without weapons or gear of this kind gets no line, rather than a label with nothing
  // after it.
  if (!names.length) return null
  return (
    <Text variant="bodySm" tone="secondary">
      <Text variant="label" tone="muted">
        {label}
      </Text>
      {`  ${names.map(tg).join(', ')}`}
    </Text>
  )
}

/** The sizes that the unit can have, with their points. */
export function PointsPanel({ sheet: { unit }, hold }: SectionProps) {
  return (
    <Panel title={tr('Points by size')} hold={hold}>
      {tierOrder(unit.pricing).map((index, at) => {
        // Two indexes are in use: index is the tier's place in unit.pricing, at its place on the
        // screen. The lookup and the React key need the first. The dividing line needs the second,
        // so that the top row has none.
        const tier = unit.pricing[index]!
        // The non-breaking space keeps the number on the same line as the start of the model's
        // name when the text wraps.
        const makeup = tierMakeupParts(unit, tier).map(({ n, model }) => `${n}×\u00a0${tgModel(model)}`)
        // This number is shown only if the makeup has no parts, because the joined text is then
        // empty and the || falls through. A tier of 10 models reads '10 models', and a missing
        // count is treated as 0.
        const models = tier.models ?? 0
        return (
          <View key={index} style={[styles.tier, at > 0 && styles.next]}>
            <Text tone="secondary" style={styles.grow}>
              {makeup.join(', ') || `${models} ${trn(models, 'model', 'models')}`}
            </Text>
            <Text variant="statLg" tone="accent">
              {tier.points}
              <Text variant="label" tone="muted">{` ${tr('PTS')}`}</Text>
            </Text>
          </View>
        )
      })}
    </Panel>
  )
}

/** The unit's wargear, apart from its weapons. */
export function BattlegearPanel({ sheet, hold }: SectionProps) {
  const { battlegear } = sheet.view
  return (
    <Panel
      title={tr('Battlegear')}
      hold={hold}
      collapsible={isCompact()}
      defaultCollapsed={isCompact()}
      collapsedSummary={
        <Text variant="caption" tone="secondary" numberOfLines={2}>
          {battlegear.map(({ name }) => tg(name)).join(' · ')}
        </Text>
      }
    >
      <View style={styles.rows}>
        {battlegear.map((item) => (
          <Gear key={item.name} sheet={sheet} item={item} />
        ))}
      </View>
    </Panel>
  )
}

/**
 * Each item has a component of its own because useLimitedUse is a hook. Called inside the panel's
 * map, the number of hooks would change with the number of items, which React doesn't allow.
 */
function Gear({ sheet, item }: { sheet: ShownDatasheet; item: BattlegearItem }) {
  const { name, count, text } = item
  const use = useLimitedUse(sheet, gearAbility(sheet, item))
  // LimitedUse stays outside Faded, so its control isn't dimmed along with the name and text once
  // the item is used.
  return (
    <View style={styles.gear}>
      <Faded when={use?.used === true}>
        <Text variant="subheading" tone="accent">
          {tg(name) + (count > 1 ? ` ×${count}` : '')}
        </Text>
        <RulesText text={text} tone="primary" />
      </Faded>
      <LimitedUse sheet={sheet} use={use} />
    </View>
  )
}

const styles = themedSheet(() => ({
  rows: { gap: Spacing.twoAndHalf },
  loadout: { gap: 2 },
  gear: { gap: Spacing.one },
  tier: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, paddingVertical: Spacing.one },
  next: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: Palette.lineStrong },
  grow: { flex: 1 },
}))
