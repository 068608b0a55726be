/*
 * Opens a secondary card's choice for one side and stores the answer in the engine. The choice's
 * kind selects the body that does the asking, and each body gets the current value and an
 * `onStore` already bound to the card's name and side. Values are stored as the body reports them,
 * so Done only closes the sheet.
 */
import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { choiceListStyle } from '@/ui/ChoiceRow'
import { SheetHeader } from '@/ui/SheetHeader'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { secondaryInfo } from '@/w40k/battle/rules/cards/secondaryCards'
import { roundSecondaries } from '@/w40k/battle/rules/cards/secondaryRounds'
import type { TrackerSheetProps } from '../trackerSheets'
import { currentCardChoice, isChoiceMadeOnThisPhone } from './cardChoiceAutomation'
import { ObjectiveGuardPicker } from './ObjectiveGuardPicker'
import { ObjectiveChoiceMap } from './objectives/ObjectiveChoiceMap'
import { type CardChoiceBodyProps, UnitBody } from './UnitBody'

/** Sheet for the choice that a secondary card asks a player to make. */
export function CardChoiceSheet({ sheet, view, onClose }: TrackerSheetProps<'cardChoice'>) {
  const engine = useBattleEngine()
  const { side, name } = sheet
  const choice = secondaryInfo(name)?.choice
  const { session, linked, setSecondaryChoice } = engine
  if (!choice || !session) return null
  // The same card may have more than one row in a round. The active row supplies the value, or the
  // first row if none is active. With no row at all the body starts without a value.
  const rows = roundSecondaries(session, session.round, side).filter((row) => row.name === name)
  const row = rows.find(({ active }) => active) ?? rows[0]
  const isHere = isChoiceMadeOnThisPhone(engine, side, choice)
  const { accent, name: owner } = view.sides[side]
  const label = tg(choice.label).toUpperCase()
  const Body = BODIES[choice.kind]
  return (
    <BottomSheet scrollsWhole onClose={onClose} closesBeside={false} testID="card-choice">
      <SheetHeader
        eyebrow={side === 'opponent' ? `${owner.toUpperCase()} · ${label}` : label}
        icon="skull"
        title={tg(name)}
        caption={tg(choice.prompt)}
        chip={choice.by === 'opponent' ? chooserNote(side, linked, isHere, view.opponentName) : undefined}
        accent={accent}
      />
      <SheetScrollView contentContainerStyle={choiceListStyle}>
        <Body
          {...{ choice, side, view, accent, onClose }}
          value={row && currentCardChoice(engine, side, row)}
          onStore={(value) => setSecondaryChoice(name, value, side)}
        />
      </SheetScrollView>
      <AccentButton fullWidth variant="outline" accentColor={accent} title={tr('Done')} onPress={onClose} />
    </BottomSheet>
  )
}

function chooserNote(side: Side, linked: boolean, isHere: boolean, oppName: string): string {
  // Called just for choices that fall to the card owner's opponent. On the opponent's card that is
  // the user, so the only question is whether the phones are linked. On the user's own card it is
  // the other player, and `isHere` tells whether the user enters it on their behalf.
  if (side === 'opponent')
    return linked ? tr('You choose this, sent to {oppName}', { oppName }) : tr('You choose this')
  return isHere
    ? tr('{oppName}’s choice: enter it for them', { oppName })
    : tr('{oppName} chooses this', { oppName })
}

/**
 * `onStore` is passed directly as `onPick`, so a tap on the map is stored at once with no
 * confirming step.
 */
const ObjectiveBody = ({ choice, view, accent, value, onStore }: CardChoiceBodyProps) => (
  <ObjectiveChoiceMap view={view} scope={choice.scope} accent={accent} selected={value} onPick={onStore} />
)

/**
 * The bodies share `CardChoiceBodyProps`, which lets the sheet render whichever one it gets
 * without knowing the kind. A new kind needs an entry here, or there is no component to render.
 */
const BODIES = { objective: ObjectiveBody, units: UnitBody, guardians: ObjectiveGuardPicker }
