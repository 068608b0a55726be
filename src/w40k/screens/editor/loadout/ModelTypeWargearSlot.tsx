/*
 * Edits one wargear slot as numbers per option, spread over all models of a type instead of
 * assigned to particular ones. The type's editor derives the state of each option and the number
 * of models still without a choice from the shared loadout. A step, a tap or the button for all
 * models asks it for a new loadout, which goes to commit and returns with the next render.
 */
import { optionOrder } from '@/i18n/naming'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import type { CompModel, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import { isFixedPick, isPickOne } from '@/w40k/lists/loadout/groups'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import type { LoadoutEditing } from './editing'
import { OptionChoice } from './OptionChoice'
import { OptionRow } from './OptionRow'
import { optionCapShown, slotSharedText } from './optionLabels'
import { modelTypeLoadoutEditor } from './typePicks'
import { rangedLimitText, WargearSlot, wargearSlotName } from './WargearSlot'

interface TypeSlotProps {
  model: CompModel
  group: WeaponGroup
  /**
   * At least 1, even if the unit has no model of the type, so that the preview has something to
   * show.
   */
  models: number
  editing: LoadoutEditing
}

/** A wargear slot whose options are chosen for all models of a type together. */
export function ModelTypeWargearSlot({ model, group, models, editing }: TypeSlotProps) {
  const facts = editing.factsOf(model)
  const [only] = group.options
  // A slot with a fixed pick has nothing to count, so it skips the editor and shows a plain row.
  if (isFixedPick(group) && only) return <OptionRow option={only} facts={facts} on={false} />
  const editor = modelTypeLoadoutEditor(editing, model, group, models)
  const sharedText = slotSharedText(group)
  // The number is the new total for the option, not a difference. Tapping an option that is taken
  // sets it to 0, except in a pick-one slot, where it is set to 1 again and so can't be emptied by
  // a tap.
  const set = (option: WeaponOption, n: number) => editing.commit(editor.set(option, n))
  return (
    <WargearSlot
      name={wargearSlotName(group)}
      captions={[sharedText, rangedLimitText(group)]}
      warning={
        editor.unassigned ? tr('⚠ {groupLeft} unassigned', { groupLeft: editor.unassigned }) : undefined
      }
    >
      {[...group.options].sort(optionOrder).map((option) => {
        const state = editor.stateOf(option)
        // The limit is spelled out only if the option has one of its own and more than one model
        // shares the slot.
        const limited = option.optMax !== undefined || option.unitMax !== undefined
        return (
          <OptionChoice
            key={optKey(option)}
            group={group}
            option={option}
            state={state}
            facts={facts}
            sharedText={sharedText}
            cap={limited && models > 1 ? optionCapShown(option, editing.size) : undefined}
            beside={
              state.forAll && (
                <AccentButton
                  size="sm"
                  variant="outline"
                  title={tr('ALL {gc}', { gc: models })}
                  onPress={() => set(option, models)}
                />
              )
            }
            onStep={(n) => set(option, n)}
            onTap={() => set(option, state.n > 0 && !isPickOne(group) ? 0 : 1)}
          />
        )
      })}
    </WargearSlot>
  )
}
