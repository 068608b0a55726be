/*
 * Shows a unit's loadout and turns each edit into a complete new loadout for the owner. The stored
 * loadout is first resolved against the composition and the unit size, then shared with the parts
 * below through one editing object that holds the loadout, the look-ups and the commit function.
 * Edits to model counts, shared wargear and single models all end in commit, which clamps and
 * prices the result before it is reported. No loadout is kept in state here, so the owner must
 * pass the reported one back as a prop for an edit to become visible.
 */
import { View } from 'react-native'
import { SheetAbilitiesContext } from '@/datasheets/KeywordChip'
import { tgModel } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Stepper } from '@/ui/Stepper'
import { Text } from '@/ui/Text'
import { Tick } from '@/ui/Tick'
import type { CompModel, Composition, Datasheet } from '@/w40k/data/records'
import { weaponCountOf } from '@/w40k/lists/loadout/carriedWeapons'
import { clampComp } from '@/w40k/lists/loadout/clamp'
import { fillsRestOfUnit, teamOf } from '@/w40k/lists/loadout/composition'
import { unitLoadout } from '@/w40k/lists/loadout/defaults'
import { modelCountRange, setCount } from '@/w40k/lists/loadout/edit'
import { wargearCost } from '@/w40k/lists/loadout/kitCost'
import { costKey } from '@/w40k/lists/loadout/nameKeys'
import { effectiveMax } from '@/w40k/lists/loadout/sharedCaps'
import type { UnitComp } from '@/w40k/lists/records'
import type { WeaponRowBuff } from '@/w40k/lists/stats/weaponBuffs'
import type { LoadoutEditing } from './editing'
import { FOLD_INSTANCES_FROM, FOLDED_INSTANCE_UNITS } from './foldedUnits'
import { ModelLoadout } from './ModelLoadout'
import { ModelsOneByOne } from './ModelsOneByOne'
import { ModelTypeWargearSlot } from './ModelTypeWargearSlot'
import { optionRuleShown } from './optionLabels'
import { KitSections } from './WargearSlot'

interface CompositionEditorProps {
  datasheet: Datasheet
  composition: Composition
  /** Number of models in the unit. */
  size: number
  /** The chosen loadout. If absent, the default one. */
  comp?: UnitComp
  /**
   * Passed on to the weapon rows through factsOf, which adds whether the model type in question is
   * the bearer.
   */
  buff?: WeaponRowBuff
  /** The model type that bears the unit's Enhancement. */
  bearer?: string
  /** Called with a legal loadout and the points of its wargear. */
  onChange: (comp: UnitComp, wargearPoints: number) => void
}

/** Sets how many models of each type a unit fields, and what they carry. Changes apply immediately. */
export function CompositionEditor(props: CompositionEditorProps) {
  const { datasheet, composition, size, buff, bearer, onChange } = props
  const comp = unitLoadout(composition, size, props.comp)
  // Both the keys and the later look-ups go through costKey, so names have to agree only in that
  // form. If two entries share a key, the later price wins.
  const prices = new Map((datasheet.wargear ?? []).map(({ name, points }) => [costKey(name), points]))
  const editing: LoadoutEditing = {
    composition,
    size,
    comp,
    // The price is calculated from the clamped loadout rather than from the requested one, so that
    // the points match what the owner receives. Callers may therefore hand over a loadout that
    // breaks a limit.
    commit(next) {
      const legal = clampComp(composition, size, next)
      onChange(legal, wargearCost(composition, legal, datasheet.wargear))
    },
    // Look-ups bound to one model type. Without a bearer the buff function gets undefined. With
    // one, it gets true or false, depending on whether this type's name is the bearer's.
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

/**
 * A single model keeps its picks under weapons, by model name, and not under inst. Each change
 * builds the loadout anew with a count of 1, so nothing of the previous one is carried over.
 */
function SingleModel({ model, editing }: { model: CompModel; editing: LoadoutEditing }) {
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

function ModelTypes({ editing, folds }: { editing: LoadoutEditing; folds: boolean }) {
  const { composition, size, comp } = editing
  const countOf = ({ name }: CompModel) => comp.counts[name] ?? 0
  // Models marked beyondSize don't use up the unit size. With a size of 5, five ordinary models
  // and one beyondSize model read 5 / 5, and the total keeps its accent colour.
  const total = composition.models.reduce((sum, model) => sum + (model.beyondSize ? 0 : countOf(model)), 0)
  const oneByOne = composition.models.filter((model) => model.perModel && countOf(model) > 0)
  // The type whose first model serves as the template for copying. A type that doesn't fill the
  // unit is preferred: with one leader and four filling models, the leader's choices are copied.
  // If all the types fill, the first one is taken.
  const source = oneByOne.find((model) => !model.fill) ?? oneByOne[0]
  // The threshold applies to the models of all these types together, so that either all types fold
  // or none does. Types of 2 and 3 models count as 5.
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

/** Copies the choices of this type's first model to every model that is equipped one by one. */
function copyToAll({ composition, comp, commit }: LoadoutEditing, { name }: CompModel) {
  // A first model without stored picks yields an empty map, which then replaces the picks of the
  // other models too.
  const picks = comp.inst?.[name]?.[0] ?? {}
  // A copy, because comp is the loadout currently on display and must not change before the
  // commit. Entries of types that aren't equipped one by one are kept as they are.
  const inst = { ...comp.inst }
  for (const model of composition.models) {
    const count = comp.counts[model.name] ?? 0
    // Each model gets its own copy of the picks, so no two models share one object. The array is
    // as long as the type's count: a type with 3 models gets 3 entries, whatever was stored
    // before.
    if (model.perModel && count > 0) inst[model.name] = Array.from({ length: count }, () => ({ ...picks }))
  }
  commit({ ...comp, inst })
}

interface ModelTypeProps {
  model: CompModel
  editing: LoadoutEditing
  folded: boolean
  onCopy?: () => void
}

/**
 * A type equipped one by one lists its models only when it has some. At a count of 0 it falls
 * through to the shared slots, which are then a preview for one model, dimmed, hidden from screen
 * readers and closed to taps.
 */
function ModelType({ model, editing, folded, onCopy }: ModelTypeProps) {
  const count = editing.comp.counts[model.name] ?? 0
  // Types that can't have a model at all in this unit are left out, whereas a type that merely has
  // none at present stays visible.
  if (effectiveMax(model, editing) === 0) return null
  return (
    <View style={styles.type}>
      <TypeHead model={model} count={count} editing={editing} />
      {count > 0 && model.perModel ? (
        <ModelsOneByOne model={model} editing={editing} folded={folded} onCopy={onCopy} />
      ) : (
        // For a type without any models, preview what a model of this type would carry.
        <View aria-hidden={count === 0} style={[styles.kit, count === 0 && styles.preview]}>
          <KitSections
            model={model}
            facts={editing.factsOf(model)}
            slot={(group) => (
              <ModelTypeWargearSlot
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

interface TypeCountProps {
  model: CompModel
  count: number
  editing: LoadoutEditing
}

/** Name of a model type, and how many models of this type the unit has. */
function TypeHead({ model, count, editing }: TypeCountProps) {
  const { name } = model
  // The model's own name is looked up among the wargear prices, so a model type can carry a
  // surcharge itself. Without an entry no price is shown.
  const price = editing.factsOf(model).priceOf(name)
  // Both halves of a weapons team find each other here. The half that has the team field gets the
  // 'both or neither' wording, the other one is described as coming along.
  const mate = teamOf(editing.composition, model)
  return (
    <View style={styles.head}>
      <View style={styles.grow}>
        <Text variant="subheading">
          {tgModel(name) + (price === undefined ? '' : tr('  +{get} pts', { get: price }))}
        </Text>
        {mate && (
          <Text variant="caption" tone="muted">
            {model.team
              ? tr('Weapons team with the {name}: both or neither', { name: tgModel(mate.name) })
              : tr('Comes with the {name} as a weapons team', { name: tgModel(mate.name) })}
          </Text>
        )}
      </View>
      <TypeCount model={model} count={count} editing={editing} />
    </View>
  )
}

function TypeCount({ model, count, editing }: TypeCountProps) {
  const { composition } = editing
  const { min, max } = modelCountRange(editing, model)
  // The count of such a type results from the other types: it either fills the rest of the unit or
  // accompanies the team member that is chosen. It is shown as plain text, because a control here
  // would compete with that rule.
  const follows = fillsRestOfUnit(composition, model) || (teamOf(composition, model) && !model.team)
  // A count with only one possible value is plain text as well. If the present count lies outside
  // that value, the control stays.
  if (follows || (min === max && count === max)) {
    return <Text variant="stat" tone="secondary">{`×${count}`}</Text>
  }
  const name = tgModel(model.name)
  const set = (next: number) => editing.commit(setCount(editing, model.name, next))
  // Decides by effectiveMax rather than by the current range. A type that could reach 3 but has a
  // range of 0 to 1 right now keeps its stepper instead of turning into a tick box. The tick box
  // is left for types that have no model or one.
  if (min > 0 || effectiveMax(model, editing) > 1) {
    return <Stepper name={name} value={count} min={min} max={max} onChange={set} />
  }
  const barred = !count && max < 1
  return (
    <Pressable
      accessibilityRole="checkbox"
      accessibilityLabel={name}
      accessibilityState={{ checked: count > 0, disabled: barred }}
      disabled={barred}
      hitSlop={12}
      onPress={() => set(count ? 0 : 1)}
      style={barred && styles.dim}
    >
      <Tick on={count > 0} />
    </Pressable>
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
}))
