/*
 * Lets a player pick and take back options of an army rule's choice, with the number of picks used
 * shown below the list. The sheet finds the offered choice in the engine, derives one
 * `ChoiceState` from it and the session, and passes both to the rows, which work out their own
 * mark from them. A tap on a row goes straight to the engine, so nothing is held here until Done,
 * which just closes the sheet.
 */
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg, tgRule } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import { Palette, Spacing } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { ChoiceRow, choiceListStyle } from '@/ui/ChoiceRow'
import { DiceCost } from '@/ui/DiceCost'
import { Icon } from '@/ui/Icon'
import { SheetEyebrow, SheetRule } from '@/ui/SheetHeader'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { ChoiceOption, OfferedChoice } from '@/w40k/battle/engine/choices'
import type { BattleSession } from '@/w40k/battle/records'
import { choicePrompt } from '@/w40k/battle/rules/choices/armyChoices'
import {
  type ChoiceState,
  choiceState,
  isEarlierPick,
  optionState,
} from '@/w40k/battle/rules/choices/offeredChoices'
import { playerNames } from '../../names'
import { useBattleSession } from '../../useSession'
import type { TrackerSheetProps } from '../trackerSheets'
import { findOfferedChoice } from './armyChoiceAutomation'

/** Name of the player whose choice it is. Left out for the user's own choices, unless they play with a teammate. */
export function choiceOwnerName({ side, owner }: OfferedChoice, battle: BattleSession): string | undefined {
  // A name carried by the choice itself comes first, whatever the side. Without one, a choice on
  // side 'me' in a battle that isn't doubles gives undefined, and callers drop it from their
  // headings.
  if (owner !== undefined) return owner
  return side === 'opponent' || battle.doubles ? playerNames(battle)[side] : undefined
}

/** Sheet for a choice that an army rule offers its player. */
export function ArmyChoiceSheet({ sheet, view, onClose }: TrackerSheetProps<'armyChoice'>) {
  const session = useBattleSession((session) => session)
  // `sheet` only refers to the choice, so the choice is looked up among the current offers. Once
  // the engine no longer offers it, the sheet draws nothing.
  const offered = useBattleEngine((engine) => findOfferedChoice(engine.offeredChoices, sheet))
  if (!offered) return null
  const { choice, side, options } = offered
  const { accent } = view.sides[side]
  // `state.maxPicks` may be higher than the choice's own `maxPicks` when `oneMore` applies: 3
  // against 2 shows the detachment with +1. The count at the bottom uses the raised limit.
  const state = choiceState(session, offered)
  const eyebrow = [tgRule(choice.rule), choiceOwnerName(offered, session)].filter(Boolean).join(' · ')
  // Targets are the other side's units, so an empty list for side 'me' asks for the opponent's
  // army, while one for 'opponent' points at the user's own list.
  const noTargets =
    side === 'me'
      ? tr('Import {oppName}’s army to pick a target.', { oppName: view.opponentName })
      : tr('Your army list has no units to target.')
  // `required` only turns off `closesBeside`. Done calls `onClose` in either case, even with no
  // pick made.
  return (
    <BottomSheet scrollsWhole onClose={onClose} closesBeside={!sheet.required} testID="army-choice">
      <SheetEyebrow label={eyebrow.toUpperCase()} accent={accent} />
      <Text tone="secondary">{choicePrompt(choice)}</Text>
      {choice.oneMore && state.maxPicks > choice.maxPicks && (
        <Text variant="caption" color={accent}>
          {joinWithColon(tg(choice.oneMore.detachment), `+${state.maxPicks - choice.maxPicks}`)}
        </Text>
      )}
      <SheetRule accent={accent} />
      {choice.repeatWhile && state.repeat && (
        <Text variant="caption" color={accent}>
          {tr('{unit} is in this army, so a used pick may be taken again {note}.', {
            unit: tg(choice.repeatWhile.unit),
            note: tr(choice.repeatWhile.note),
          })}
        </Text>
      )}
      <SheetScrollView style={LIST} contentContainerStyle={choiceListStyle}>
        {options.map((option) => (
          <OptionRow key={option.name} {...{ offered, option, state, accent }} />
        ))}
        {choice.targets === 'opponent-units' && !options.length && <Text tone="muted">{noTargets}</Text>}
      </SheetScrollView>
      <Text variant="caption" tone="secondary">
        {tr('{picksCount}/{maxPicks} chosen', { picksCount: state.picks.length, maxPicks: state.maxPicks })}
      </Text>
      <AccentButton fullWidth accentColor={accent} title={tr('Done')} onPress={onClose} />
    </BottomSheet>
  )
}

interface OptionRowProps {
  offered: OfferedChoice
  option: ChoiceOption
  state: ChoiceState
  accent: string
}

function OptionRow({ offered, option, state, accent }: OptionRowProps) {
  const { pickArmyChoice, unpickArmyChoice } = useBattleEngine((engine) => ({
    pickArmyChoice: engine.pickArmyChoice,
    unpickArmyChoice: engine.unpickArmyChoice,
  }))
  const { choice, side, owner } = offered
  const { mark, pick } = optionState(offered, state, option)
  const round = useBattleSession((session) => session.round)
  // Taken options carry a tag in place of their cost, but only 'used' is also dimmed; 'rolled'
  // keeps full strength. 'full' is the reverse: dimmed, with no tag and its cost still shown.
  const isTaken = mark === 'used' || mark === 'rolled'
  // A tap takes back a pick unless `isEarlierPick` says it belongs to an earlier time; then, as
  // with no pick at all, the tap makes a new one. Taking back uses the name stored in the pick,
  // making one uses the name of the option. The owner goes along in both calls because two owners
  // on a side may have the same rule.
  const choose = () =>
    pick && !isEarlierPick(offered, pick, round)
      ? unpickArmyChoice(choice.rule, pick.option, side, owner)
      : pickArmyChoice(choice.rule, option.name, side, choice.maxPicks === 1, owner)
  return (
    <ChoiceRow
      accent={accent}
      selected={mark === 'picked'}
      dim={mark === 'used' || mark === 'full'}
      accessibilityLabel={tg(option.name)}
      onPress={choose}
    >
      <Icon name={pick ? 'check' : 'spark'} size={16} color={pick ? accent : Palette.textMuted} />
      <View style={TEXTS}>
        <View style={HEAD}>
          <Text style={TEXTS}>{tg(option.name)}</Text>
          {mark === 'repeat' && <Tag small label={tr('REPEAT')} color={accent} />}
          {isTaken && <Tag small label={choice.duration === 'battle' ? tr('ACTIVE') : tr('USED')} />}
          {mark !== 'repeat' && !isTaken && option.cost && <DiceCost cost={option.cost} color={accent} />}
        </View>
        {Boolean(option.text) && <RulesText inert text={option.text} />}
      </View>
    </ChoiceRow>
  )
}

const LIST = { maxHeight: 460 }
/**
 * `minWidth: 0` lets the column get narrower than its content, so a long name wraps instead of
 * pushing the tags out of the row.
 */
const TEXTS = { flex: 1, minWidth: 0 } as const
const HEAD = { flexDirection: 'row', alignItems: 'center', gap: Spacing.two } as const
