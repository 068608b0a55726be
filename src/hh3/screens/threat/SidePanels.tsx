/*
 * Draws the two panels that describe attacker and defender, and the sheet in which their faction,
 * unit or weapon is picked. The panels hold no state: a field button asks for a sheet through
 * `wayToAsk`, and steppers, pills and segments report only the changed fields through `onChange`.
 * The sheet builds its options for the question asked, sends the pick to the side concerned and
 * closes. Choosing a new faction or unit also clears whatever depended on the old one.
 */
import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { useVisibleUntilFaded } from '@/ui/FadingLayer'
import { FieldButton } from '@/ui/FieldButton'
import { Figure } from '@/ui/Figure'
import { Labelled } from '@/ui/Labelled'
import { OptionPicker } from '@/ui/OptionPicker'
import { Panel } from '@/ui/Panel'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { Segments } from '@/ui/Segments'
import { StepLine } from '@/ui/StepLine'
import type { PressHandlers } from '@/ui/wayTo'
import { hh3DisplayRoles } from '../../data/pack'
import type { HH3Data, HH3Model, HH3Unit } from '../../data/records'
import { chosenUnit, chosenWeapon } from '../../threat/sequence'
import type { HH3Attacker, HH3Defender, HH3ThreatState, HH3UnitChoice } from '../../threat/state'
import { collectHH3Weapons, HH3_FACINGS, type HH3WeaponChoice, hh3FacingArmour } from '../../threat/weapons'

// The panels for choosing who attacks whom, and with what.

export type AttackRole = 'attacker' | 'defender'
/**
 * These names are also the keys of `choices` in `OpenPicker`, so a new kind needs an entry there.
 */
export type PickerKind = 'faction' | 'unit' | 'weapon'

/**
 * Upper limit of both model steppers, for the attacking models as well as the models in the
 * defending unit.
 */
const MOST_MODELS = 30
const COVERS = ['-', '6+', '5+', '4+', '3+'] as const

interface FieldsProps {
  data: HH3Data
  side: HH3UnitChoice
  unit?: HH3Unit
  wayToAsk: (asked: PickerKind) => PressHandlers
}

/**
 * The faction is looked up by its id, so an unknown or unset id shows the placeholder instead of a
 * name. The unit is passed in already resolved.
 */
const Fields = ({ data, side, unit, wayToAsk }: FieldsProps) => {
  const faction = data.factions.find(({ id }) => id === side.faction)
  return (
    <>
      <FieldButton
        name={tr('Faction')}
        label={faction ? tg(faction.name) : tr('Choose')}
        placeholder={!faction}
        {...wayToAsk('faction')}
      />
      <FieldButton
        name={tr('Unit')}
        label={unit ? tg(unit.name) : tr('Choose')}
        sub={side.provenances?.map(tg).join(', ')}
        placeholder={!unit}
        {...wayToAsk('unit')}
      />
    </>
  )
}

interface AttackerPanelProps extends FieldsProps {
  /** Position of this attacker among several; undefined if there is only one. */
  number?: number
  side: HH3Attacker
  weapon?: HH3WeaponChoice
  onChange: (fields: Partial<HH3Attacker>) => void
}

/**
 * The weapon button appears once a unit is chosen, and is disabled if no weapon could be resolved
 * for it. The stepper counts the weapon's bearers, so it needs a weapon. Numbers start at 1, which
 * lets the plain truth test on `number` separate several attackers from a single one.
 */
export function AttackerPanel({ number, weapon, onChange, ...fields }: AttackerPanelProps) {
  const { side, unit, wayToAsk } = fields
  return (
    <Panel accent title={number ? tr('Attacker {n}', { n: number }) : tr('Attacker')} testID="attacker">
      <View style={rowStyles.column}>
        <Fields {...fields} />
        {unit && (
          <FieldButton
            name={tr('Weapon')}
            label={weapon ? tg(weapon.label) : tr('Choose')}
            sub={weapon?.caption}
            placeholder={!weapon}
            disabled={!weapon}
            {...wayToAsk('weapon')}
          />
        )}
        {weapon && (
          <StepLine
            label={tr('{name} models attacking', { name: tg(weapon.bearer.name) })}
            value={side.models}
            least={1}
            most={MOST_MODELS}
            onChange={(models) => onChange({ models })}
          />
        )}
      </View>
    </Panel>
  )
}

interface DefenderPanelProps extends FieldsProps {
  side: HH3Defender
  models: readonly HH3Model[]
  model?: HH3Model
  onChange: (fields: Partial<HH3Defender>) => void
}

/**
 * A vehicle gets a choice of facing, with its armour in each label, while a model with a statline
 * and no vehicle profile gets its figures and a unit size. Cover is offered in either case, even
 * before a unit is chosen. Missing or zero armour is shown as a dash.
 */
export function DefenderPanel({ models, model, onChange, ...fields }: DefenderPanelProps) {
  const { side } = fields
  // The empty object allows for no model being chosen; both values are then undefined and both
  // blocks stay hidden. The pills compare models by identity, so `model` has to be an element of
  // `models`, not a copy.
  const { vehicle, statline } = model ?? {}
  return (
    <Panel accent title={tr('Defender')} testID="defender">
      <View style={rowStyles.column}>
        <Fields {...fields} />
        {models.length > 1 && (
          <View accessibilityRole="radiogroup" style={rowStyles.pills}>
            {models.map((each) => (
              <Pill
                key={each.name}
                role="radio"
                label={tg(each.name)}
                on={each === model}
                onPress={() => onChange({ modelName: each.name })}
              />
            ))}
          </View>
        )}
        {vehicle && (
          <Segments
            options={HH3_FACINGS.map((value) => ({
              value,
              label: `${tr(value)} ${hh3FacingArmour(vehicle, value) || '-'}`,
            }))}
            value={side.facing}
            onChange={(facing) => onChange({ facing })}
          />
        )}
        {statline && !vehicle && (
          <>
            <View style={rowStyles.row}>
              {['T', 'W', 'WS', 'SAV', 'INV'].map((key) => (
                <Figure key={key} label={key} value={statline[key] || '-'} />
              ))}
            </View>
            <StepLine
              label={tr('Models in the unit')}
              value={side.models}
              least={1}
              most={MOST_MODELS}
              onChange={(size) => onChange({ models: size })}
            />
          </>
        )}
        <Labelled label={tr('Cover')}>
          <Segments
            options={COVERS.map((value) => ({ value, label: value }))}
            value={side.cover}
            onChange={(cover) => onChange({ cover })}
          />
        </Labelled>
      </View>
    </Panel>
  )
}

interface SidePickerProps {
  visible: boolean
  who: AttackRole
  asked: PickerKind
  data: HH3Data
  state: HH3ThreatState
  onClose: () => void
  onAttacker: (fields: Partial<HH3Attacker>) => void
  onDefender: (fields: Partial<HH3Defender>) => void
}

/** Sheet for choosing the army list, the unit or the weapon of a side. */
export const SidePicker = (props: SidePickerProps) =>
  useVisibleUntilFaded(props.visible) && <OpenPicker {...props} />

/**
 * Kept apart from `SidePicker` so that looking up units and building options happens only while
 * the sheet is shown or still fading out.
 */
function OpenPicker(props: SidePickerProps) {
  const { visible, who, asked, data, state, onClose, onAttacker, onDefender } = props
  // Taken from the surrounding theme scope, which the screen sets to the colours of the side being
  // asked about.
  const { accent } = useFactionTheme().faction
  const side = who === 'attacker' ? state.atk : state.def
  // Changes the army list or unit, and clears the weapon or model chosen for the old one.
  const choose = (fields: Partial<HH3UnitChoice>) =>
    who === 'attacker'
      ? onAttacker({ provenances: undefined, ...fields, weaponKey: undefined })
      : onDefender({ provenances: undefined, ...fields, modelName: undefined })
  const unit = chosenUnit(data, side)
  // Each entry is a function, so only the list for the question asked is built. That matters for
  // units and weapons, where every option needs some work.
  const choices = {
    faction: () => ({
      title: tr('Choose Faction'),
      options: data.factions.map(({ id, name, units }) => ({
        key: id,
        label: name,
        sub: tr('{unitsCount} datasheets', { unitsCount: units.length }),
      })),
      chosen: side.faction,
      // Clears the unit explicitly, as its id belongs to the old faction's list. `choose` clears
      // the provenances and the weapon or model.
      pick: (faction: string) => choose({ faction, unitId: undefined }),
    }),
    unit: () => ({
      title: tr('Choose Unit'),
      options: (data.factions.find(({ id }) => id === side.faction)?.units ?? []).map((each) => ({
        key: each.id,
        label: each.name,
        sub: hh3DisplayRoles(each).map(tg).join(' · '),
      })),
      chosen: side.unitId,
      // The faction stays, but the provenances go too, because `choose` sets them to undefined
      // unless the fields supply them.
      pick: (unitId: string) => choose({ unitId }),
    }),
    // Only the attacker panel asks for a weapon, so this entry reads `state.atk` and reports to
    // `onAttacker` without looking at `who`.
    weapon: () => ({
      title: tr('Choose Weapon'),
      options: (unit ? collectHH3Weapons(unit) : []).map(({ key, label, caption, bearer }, _, all) => {
        // Finds the weapons that would look the same in the list, this one included. If two
        // bearers carry a weapon with equal label and caption, the count is 2 and both rows put
        // the bearer's name first; a weapon that is alone keeps its plain caption.
        const alike = all.filter((other) => other.label === label && other.caption === caption)
        const sub = alike.length > 1 ? `${tg(bearer.name)} · ${caption}` : caption
        return { key, label, sub }
      }),
      chosen: chosenWeapon(unit, state.atk.weaponKey)?.key,
      // Changes the weapon alone. It bypasses `choose`, which would set the weapon key to
      // undefined again.
      pick: (weaponKey: string) => onAttacker({ weaponKey }),
    }),
  }
  const { title, options, chosen, pick } = choices[asked]()
  return (
    <OptionPicker
      visible={visible}
      onClose={onClose}
      eyebrow={tr('Threat Range')}
      title={title}
      accent={accent}
      options={options}
      chosen={chosen === undefined ? [] : [chosen]}
      long={asked !== 'faction'}
      onPick={(key) => {
        pick(key)
        onClose()
      }}
    />
  )
}
