/*
 * Renders the wargear slots of one model and reports a complete new pick map after each change.
 * The picks come in as a prop, and an editor built from them on each render works out the state of
 * each option and the result of a step or a tap. KitSections arranges the slots and calls back for
 * the content of each group. Nothing is stored here, so the caller has to save the reported picks
 * and pass them in again.
 */
import { translatedGear } from '@/i18n/gearNames'
import { optionOrder, titleCaseWeapon } from '@/i18n/naming'
import type { CompModel, WeaponGroup } from '@/w40k/data/records'
import { countPicks, isFixedPick, maxPicksPerModel } from '@/w40k/lists/loadout/groups'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import type { PickMap } from '@/w40k/lists/records'
import { modelLoadoutEditor, type OptionPickLimit } from './modelPicks'
import { OptionChoice } from './OptionChoice'
import { type LoadoutLookups, OptionRow } from './OptionRow'
import { slotClosedShown, slotSharedText } from './optionLabels'
import { KitSections, rangedLimitText, WargearSlot } from './WargearSlot'

interface ModelLoadoutProps {
  model: CompModel
  picks: Readonly<PickMap>
  facts: LoadoutLookups
  /** Leaves out the wargear that the model always carries. */
  choicesOnly?: boolean
  /** How often an option can be picked, given the rest of the unit. */
  roomOf?: OptionPickLimit
  onChange: (picks: PickMap) => void
}

/**
 * Used when the caller gives no limit for the rest of the unit, so that only the model's own rules
 * restrict a pick.
 */
const NO_LIMIT: OptionPickLimit = () => Number.POSITIVE_INFINITY

/** Chooses the wargear of a single model. */
export function ModelLoadout(props: ModelLoadoutProps) {
  const { model, picks, facts, choicesOnly, roomOf = NO_LIMIT, onChange } = props
  const editor = modelLoadoutEditor(model, picks, roomOf)
  const slot = (group: WeaponGroup) => {
    const closed = editor.closed.has(group.name)
    const sharedText = slotSharedText(group)
    // A slot may hold more than its cap, for instance 3 picks where 2 are allowed. It is then
    // marked as over, and a 'multi' slot reads 3 / 2.
    const picked = countPicks(group, picks)
    const cap = maxPicksPerModel(group)
    // A fixed pick leaves nothing to choose, so its option is a plain row without a mark, counter
    // or tap handler.
    if (isFixedPick(group)) {
      const [option] = group.options
      return option ? (
        <OptionRow key={group.name} option={option} facts={facts} on={false} dim={closed} />
      ) : null
    }
    return (
      <WargearSlot
        key={group.name}
        name={translatedGear(titleCaseWeapon(group.name))}
        count={group.kind === 'multi' ? `${picked} / ${cap}` : undefined}
        over={picked > cap}
        captions={[
          closed ? slotClosedShown(model, group.name, picks) : undefined,
          sharedText,
          rangedLimitText(group),
        ]}
      >
        {[...group.options].sort(optionOrder).map((option) => (
          <OptionChoice
            key={optKey(option)}
            group={group}
            option={option}
            state={editor.stateOf(group, option)}
            facts={facts}
            sharedText={sharedText}
            onStep={(n) => onChange(editor.step(group, option, n))}
            onTap={() => {
              // A tap can come to nothing. Only an actual result is reported, so the owner isn't
              // handed an empty value.
              const next = editor.tap(group, option)
              if (next) onChange(next)
            }}
          />
        ))}
      </WargearSlot>
    )
  }
  // Sorted as a copy, since sort works in place and would reorder the model's own data. The order
  // follows the stored names, not the translated ones.
  const weaponGroups = [...model.weaponGroups].sort((a, b) => a.name.localeCompare(b.name))
  return (
    <KitSections model={{ ...model, weaponGroups }} facts={facts} choicesOnly={choicesOnly} slot={slot} />
  )
}
