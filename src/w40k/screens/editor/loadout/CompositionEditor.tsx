import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { optionOrder, titleCaseWeapon } from '@/i18n/naming'
import { tr, trn } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { Stepper } from '@/ui/Stepper'
import { Text } from '@/ui/Text'
import { Tick } from '@/ui/Tick'
import type { CompModel, Composition, Datasheet, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import { SheetAbilitiesContext } from '@/w40k/datasheets/KeywordChip'
import { weaponCountOf } from '@/w40k/lists/loadout/carriedWeapons'
import { clampComp } from '@/w40k/lists/loadout/clamp'
import { effectiveMin, isFill, teamOf } from '@/w40k/lists/loadout/composition'
import { unitLoadout } from '@/w40k/lists/loadout/defaults'
import { applyModelFloors, instSharedRoom, setCount, setWeaponCount } from '@/w40k/lists/loadout/edit'
import { effOptMax, groupCap, groupPicks, isFixedPick, isPickOne } from '@/w40k/lists/loadout/groups'
import { wargearCost } from '@/w40k/lists/loadout/kitCost'
import { costKey, optKey } from '@/w40k/lists/loadout/nameKeys'
import { optionRequirementMet } from '@/w40k/lists/loadout/requirements'
import { effectiveMax, optionSwapRoom } from '@/w40k/lists/loadout/sharedCaps'
import type { PickMap, UnitComp } from '@/w40k/lists/records'
import type { WeaponBuffer } from '@/w40k/lists/stats/weaponBuffs'
import { FOLD_INSTANCES_FROM, FOLDED_INSTANCE_UNITS } from './foldedUnits'
import { ModelLoadout } from './ModelLoadout'
import { type LoadoutFacts, OptionRow } from './OptionRow'
import { optionCapShown, optionLabelShown, optionRuleShown, slotSharedText } from './optionLabels'
import { KitSections, rangedNote, Slot, slotName } from './Slot'

interface CompositionEditorProps {
  datasheet: Datasheet
  composition: Composition
  /** The models of the unit at its size. */
  size: number
  /** The chosen loadout; the printed one without it. */
  comp?: UnitComp
  buff?: WeaponBuffer
  /** The model type that bears the unit's Enhancement. */
  bearer?: string
  /** Gets a legal loadout and what its wargear costs. */
  onChange: (comp: UnitComp, wargearPoints: number) => void
}

interface Editing {
  composition: Composition
  size: number
  comp: UnitComp
  factsOf: (model: CompModel) => LoadoutFacts
  commit: (comp: UnitComp) => void
}

/** Sets how many models of each type a unit fields, and what they carry. Every change counts at once. */
export function CompositionEditor(props: CompositionEditorProps) {
  const { datasheet, composition, size, buff, bearer, onChange } = props
  const comp = unitLoadout(composition, size, props.comp)
  const prices = new Map((datasheet.wargear ?? []).map(({ name, points }) => [costKey(name), points]))
  const editing: Editing = {
    composition,
    size,
    comp,
    commit(next) {
      const legal = clampComp(composition, size, next)
      onChange(legal, wargearCost(composition, legal, datasheet.wargear))
    },
    factsOf: ({ name }) => ({
      priceOf: (item) => prices.get(costKey(item)),
      countOf: (weapon) => weaponCountOf(composition, weapon),
      ruleOf: (option, sharedText) => optionRuleShown(datasheet, option, sharedText),
      buff:
        buff && ((weapon) => buff(weapon, bearer === undefined ? undefined : { bearer: bearer === name })),
    }),
  }
  const [first] = composition.models
  return (
    <SheetAbilitiesContext value={datasheet.abilities}>
      <View style={styles.editor}>
        {composition.singleModel && first ? (
          <SingleModel model={first} editing={editing} />
        ) : (
          <ModelTypes editing={editing} folds={FOLDED_INSTANCE_UNITS.has(datasheet.id)} />
        )}
      </View>
    </SheetAbilitiesContext>
  )
}

function SingleModel({ model, editing }: { model: CompModel; editing: Editing }) {
  const { name } = model
  return (
    <ModelLoadout
      model={model}
      picks={editing.comp.weapons[name] ?? {}}
      facts={editing.factsOf(model)}
      onChange={(picks) => editing.commit({ counts: { [name]: 1 }, weapons: { [name]: picks } })}
    />
  )
}

function ModelTypes({ editing, folds }: { editing: Editing; folds: boolean }) {
  const { composition, size, comp } = editing
  const countOf = ({ name }: CompModel) => comp.counts[name] ?? 0
  const total = composition.models.reduce((sum, model) => sum + (model.beyondSize ? 0 : countOf(model)), 0)
  const oneByOne = composition.models.filter((model) => model.perModel && countOf(model) > 0)
  const source = oneByOne.find((model) => !model.fill) ?? oneByOne[0]
  const folded = folds && oneByOne.reduce((sum, model) => sum + countOf(model), 0) >= FOLD_INSTANCES_FROM
  return (
    <>
      <View style={styles.head}>
        <Text variant="label" tone="secondary" style={styles.grow}>
          {tr('Composition')}
        </Text>
        <Text variant="label" tone={total === size ? 'accent' : 'warning'}>
          {trn(size, '{total} / {n} model', '{total} / {n} models', { total })}
        </Text>
      </View>
      {composition.models.map((model) => (
        <ModelType
          key={model.name}
          model={model}
          editing={editing}
          folded={folded}
          onCopy={folded && model === source ? () => copyToAll(editing, model) : undefined}
        />
      ))}
    </>
  )
}

/** Every model that is chosen by itself gets the choices of the first of this type. */
function copyToAll({ composition, comp, commit }: Editing, { name }: CompModel) {
  const picks = comp.inst?.[name]?.[0] ?? {}
  const inst = { ...comp.inst }
  for (const model of composition.models) {
    const count = comp.counts[model.name] ?? 0
    if (model.perModel && count > 0) inst[model.name] = Array.from({ length: count }, () => ({ ...picks }))
  }
  commit({ ...comp, inst })
}

interface ModelTypeProps {
  model: CompModel
  editing: Editing
  folded: boolean
  onCopy?: () => void
}

function ModelType({ model, editing, folded, onCopy }: ModelTypeProps) {
  const { composition, size, comp, commit, factsOf } = editing
  const { name } = model
  const count = comp.counts[name] ?? 0
  const most = effectiveMax(model, editing)
  if (most === 0) return null

  const min = effectiveMin(model, size)
  const others = composition.models
    .filter((other) => other !== model && !isFill(composition, other) && !other.beyondSize)
    .reduce((sum, other) => sum + Math.max(comp.counts[other.name] ?? 0, effectiveMin(other, size)), 0)
  const max = Math.max(min, model.beyondSize ? most : Math.min(most, size - others))
  const mate = teamOf(composition, model)
  const settled = isFill(composition, model) || (min === max && count === max) || (mate && !model.team)
  const facts = factsOf(model)
  const price = facts.priceOf(name)
  const set = (next: number) => commit(setCount(editing, name, next))
  return (
    <View style={styles.type}>
      <View style={styles.head}>
        <View style={styles.grow}>
          <Text variant="subheading">
            {tg(name) + (price === undefined ? '' : tr('  +{get} pts', { get: price }))}
          </Text>
          {mate && (
            <Text variant="caption" tone="muted">
              {model.team
                ? tr('Weapons team with the {name}: both or neither', { name: tg(mate.name) })
                : tr('Comes with the {name} as a weapons team', { name: tg(mate.name) })}
            </Text>
          )}
        </View>
        {settled ? (
          <Text variant="stat" tone="secondary">{`×${count}`}</Text>
        ) : min === 0 && most === 1 ? (
          <Pressable
            accessibilityRole="checkbox"
            accessibilityLabel={tg(name)}
            accessibilityState={{ checked: count > 0, disabled: !count && max < 1 }}
            disabled={!count && max < 1}
            hitSlop={12}
            onPress={() => set(count ? 0 : 1)}
            style={!count && max < 1 && styles.dim}
          >
            <Tick on={count > 0} />
          </Pressable>
        ) : (
          <Stepper name={tg(name)} value={count} min={min} max={max} onChange={set} />
        )}
      </View>
      {count > 0 && model.perModel ? (
        <OneByOne model={model} editing={editing} folded={folded} onCopy={onCopy} />
      ) : (
        // A type that nobody is of yet shows what one of them would carry.
        <View aria-hidden={count === 0} style={[styles.kit, count === 0 && styles.preview]}>
          <KitSections
            model={model}
            facts={facts}
            slot={(group) => (
              <TypeSlot
                key={group.name}
                model={model}
                group={group}
                models={Math.max(1, count)}
                editing={editing}
              />
            )}
          />
        </View>
      )}
    </View>
  )
}

interface TypeSlotProps {
  model: CompModel
  group: WeaponGroup
  models: number
  editing: Editing
}

/** A slot that is chosen for all models of a type together. */
function TypeSlot({ model, group, models, editing }: TypeSlotProps) {
  const { size, comp, commit, factsOf } = editing
  const facts = factsOf(model)
  const picks = comp.weapons[model.name] ?? {}
  const [only] = group.options
  if (isFixedPick(group) && only) {
    return <OptionRow option={only} facts={facts} on={false} />
  }
  const one = isPickOne(group)
  const left = groupCap(group, models) - groupPicks(group, picks)
  const perModel = group.kind === 'multi' ? (group.max ?? group.options.length) : 1
  const several = group.options.filter(({ optMax = perModel }) => optMax > 1).length > 1
  const sharedText = slotSharedText(group)

  const placeOf = (option: WeaponOption) => ({ model: model.name, group, key: optKey(option) })
  const roomFor = (option: WeaponOption) => optionSwapRoom(editing, placeOf(option))
  const ceilingOf = (option: WeaponOption) => {
    if (!optionRequirementMet(model, picks, option)) return 0
    const { unitMax = Number.POSITIVE_INFINITY, optMax } = option
    if (one) return Math.min(effOptMax(option, size) ?? models, models, roomFor(option), unitMax)
    return Math.min(
      optMax === undefined ? groupCap(group, models) : optMax * models,
      (picks[optKey(option)] ?? 0) + left,
      roomFor(option),
      unitMax,
    )
  }
  const set = (option: WeaponOption, n: number) => commit(setWeaponCount(editing, placeOf(option), n))

  return (
    <Slot
      name={slotName(group)}
      captions={[sharedText, rangedNote(group)]}
      warning={
        one && !group.battlegear && models > 1 && left > 0
          ? tr('⚠ {groupLeft} unassigned', { groupLeft: left })
          : undefined
      }
    >
      {[...group.options].sort(optionOrder).map((option) => {
        const n = picks[optKey(option)] ?? 0
        const limited = option.optMax !== undefined || option.unitMax !== undefined
        const common = { option, facts, sharedText, on: n > 0 }
        const counted = group.kind === 'multi' && several && (option.optMax ?? perModel) > 1
        if (models === 1 && !counted) {
          const full = group.kind === 'multi' && groupPicks(group, picks) >= perModel
          const barred =
            n === 0 && (full || roomFor(option) <= 0 || !optionRequirementMet(model, picks, option))
          return (
            <OptionRow
              key={optKey(option)}
              {...common}
              mark={one || (group.kind === 'optional' && group.options.length > 1) ? 'one' : 'any'}
              still={barred}
              dim={barred}
              onPress={() => set(option, n > 0 && !one ? 0 : 1)}
            />
          )
        }
        const ceiling = ceilingOf(option)
        // The printed choice of a slot that must be filled is given up by taking another.
        const printed = one && option === group.options[0] && effOptMax(option, size) === undefined
        return (
          <OptionRow
            key={optKey(option)}
            {...common}
            cap={limited && models > 1 ? optionCapShown(option, size) : undefined}
            control={
              <View style={styles.controls}>
                {one && !group.battlegear && models >= 3 && n < models && ceiling >= models && (
                  <AccentButton
                    size="sm"
                    variant="outline"
                    title={tr('ALL {gc}', { gc: models })}
                    onPress={() => set(option, models)}
                  />
                )}
                <Stepper
                  small
                  name={optionLabelShown(option)}
                  value={n}
                  min={printed ? n : 0}
                  max={Math.max(n, ceiling)}
                  onChange={(next) => set(option, next)}
                />
              </View>
            }
          />
        )
      })}
    </Slot>
  )
}

/** Models that are chosen one by one. */
function OneByOne({ model, editing, folded, onCopy }: ModelTypeProps) {
  const { comp, commit, factsOf } = editing
  const { name } = model
  const count = comp.counts[name] ?? 0
  const list = Array.from({ length: count }, (_, at) => comp.inst?.[name]?.[at] ?? {})
  const [open, setOpen] = useState<ReadonlySet<number>>(() => new Set(onCopy ? [0] : []))
  const change = (at: number, next: PickMap) => {
    const before = list[at] ?? {}
    const changed = list.map((picks, index) =>
      index === at ? applyModelFloors(model, before, next) : { ...picks },
    )
    commit({ ...comp, inst: { ...comp.inst, [name]: changed } })
  }
  const toggle = (at: number) => {
    const next = new Set(open)
    if (!next.delete(at)) next.add(at)
    setOpen(next)
  }
  const models = list.map((picks, at) => {
    const label = count > 1 ? `${tg(name)} ${at + 1}` : tg(name)
    const shown = !folded || open.has(at)
    return (
      <View key={at} style={styles.one}>
        {folded ? (
          <FoldHead
            label={label}
            open={shown}
            summary={pickedNames(model, picks)}
            onPress={() => toggle(at)}
          />
        ) : (
          count > 1 && (
            <Text variant="bodySm" tone="accent">
              {label}
            </Text>
          )
        )}
        {shown && onCopy && at === 0 && <CopyButton onPress={onCopy} />}
        {shown && (
          <ModelLoadout
            choicesOnly
            model={model}
            picks={picks}
            facts={factsOf(model)}
            roomOf={(option) => instSharedRoom(editing, { model: name, index: at }, optKey(option))}
            onChange={(next) => change(at, next)}
          />
        )}
      </View>
    )
  })
  return (
    <>
      {/* What all of them carry stands once above them. */}
      <KitSections model={{ ...model, weaponGroups: [] }} facts={factsOf(model)} slot={() => null} />
      {models}
    </>
  )
}

function pickedNames({ weaponGroups }: CompModel, picks: Readonly<PickMap>): string {
  const names = weaponGroups
    .flatMap((group) => group.options)
    .filter((option) => (picks[optKey(option)] ?? 0) > 0)
    .map((option) => tg(titleCaseWeapon(option.name)))
  return names.join(', ') || tr('n/a')
}

interface FoldHeadProps {
  label: string
  summary: string
  open: boolean
  onPress: () => void
}

function FoldHead({ label, summary, open, onPress }: FoldHeadProps): ReactNode {
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ expanded: open }}
      onPress={onPress}
      style={styles.fold}
    >
      <Icon name={open ? 'chevron-down' : 'chevron-right'} size={14} color={Palette.textMuted} />
      <Text variant="subheading">{label}</Text>
      <Text variant="caption" tone="muted" numberOfLines={1} style={styles.summary}>
        {open ? '' : summary}
      </Text>
    </Pressable>
  )
}

function CopyButton({ onPress }: { onPress: () => void }) {
  const { accentBright } = useFactionTheme().faction
  return (
    <AccentButton
      size="sm"
      variant="outline"
      left={<Icon name="copy" size={13} color={accentBright} />}
      title={tr('Copy loadout to all')}
      onPress={onPress}
      style={styles.copy}
    />
  )
}

const styles = themedSheet(() => ({
  editor: { gap: Spacing.three },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  grow: { flex: 1 },
  type: {
    gap: Spacing.two + 2,
    paddingTop: Spacing.two,
    borderTopWidth: 1,
    borderColor: Palette.line,
  },
  kit: { gap: Spacing.two + 2 },
  preview: { opacity: 0.4, pointerEvents: 'none' },
  dim: { opacity: 0.4 },
  controls: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  one: { gap: Spacing.two },
  fold: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, minHeight: 44 },
  summary: { flex: 1, textAlign: 'right' },
  copy: { alignSelf: 'flex-start' },
}))
