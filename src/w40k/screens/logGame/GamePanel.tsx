/*
 * Lets the player set the size and format of the game and, where they apply, the dispositions that
 * decide the missions. The panel reads the shared form and the values derived from it, and choices
 * go back through `change`, so the missions shown follow from the changed form. A patrol game
 * shows its missions as plain text. Other games offer a disposition field for both sides, provided
 * that the edition has mission cards.
 */
import { tg } from '@/i18n/content'
import { joinWithColon, tr, withLocalDecimals } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { FieldButton } from '@/ui/FieldButton'
import { FormPanel } from '@/ui/FormPanel'
import { GameSizePicker } from '@/ui/GameSizePicker'
import { PickerRow, PickerSheet } from '@/ui/PickerSheet'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { PATROL_SETUP_LINES } from '@/w40k/battle/rules/formats/patrolBattle'
import { DISPOSITIONS } from '@/w40k/data/missions'
import { editionRules } from '@/w40k/lists/playRules'
import { gameFormatsOf } from '../shared/gameFormats'
import { useGameForm } from './useGameForm'

/** Short label for a game size: "1.5k" for 1500 points. */
const sizeLabel = (points: number): string =>
  points >= 1000 ? `${withLocalDecimals(String(points / 1000))}k` : String(points)

/** The size of the game, and the missions. */
export function GamePanel() {
  // Choosing a game type also sets `doubles` to false in the same change. Clearing the type leaves
  // `doubles` alone, because spreading a falsy value adds no keys.
  const { form, game, change } = useGameForm()
  const { accent } = useFactionTheme().faction
  // Sizes, formats and the decision to show dispositions all depend on `game.edition`, so they
  // stay consistent with each other.
  const { edition, pointsLimits, missionCards } = editionRules(game.edition)
  return (
    <FormPanel title={tr('Game')}>
      <GameSizePicker
        value={form.pointsLimit}
        onChange={(pointsLimit) => change({ pointsLimit })}
        accent={accent}
        format={sizeLabel}
        variant="subheading"
        sizes={pointsLimits}
        formats={gameFormatsOf(edition)}
        gameType={form.gameType}
        onGameType={(gameType) => change({ gameType, ...(gameType && { doubles: false }) })}
      />
      {game.format === 'combat-patrol' ? <PatrolMissions /> : missionCards && <Dispositions />}
    </FormPanel>
  )
}

/**
 * The missions of a patrol game are derived, so there is nothing to pick here. A side's line
 * appears once its mission is known, and the warning shows for as long as `needsPatrol` is set.
 */
function PatrolMissions() {
  const { needsPatrol, missions } = useGameForm().game
  return (
    <>
      {needsPatrol && (
        <Text variant="caption" tone="danger">
          {tr(PATROL_SETUP_LINES.needsPatrol)}
        </Text>
      )}
      {missions.me && <Text variant="caption">{joinWithColon(tr('Your mission'), tg(missions.me))}</Text>}
      {missions.opponent && (
        <Text variant="caption">{joinWithColon(tr('Opponent’s mission'), tg(missions.opponent))}</Text>
      )}
      <Text variant="caption" tone="muted">
        {`${tr(PATROL_SETUP_LINES.ownMission)} ${tr(PATROL_SETUP_LINES.noSecondaries)}`}
      </Text>
    </>
  )
}

/** The dispositions of both sides, which determine the missions. */
function Dispositions() {
  const { form, game, change } = useGameForm()
  // Taken from the derived game, not stored in the form. The text below names the missions when
  // both are known, and otherwise explains why the pair is needed.
  const { me, opponent } = game.missions
  return (
    <>
      <Disposition
        value={form.disposition}
        hint={tr('Your Force Disposition')}
        eyebrow={tr('LOG BATTLE · YOU')}
        onPick={(disposition) => change({ disposition })}
      />
      <Disposition
        value={form.opponentDisposition}
        hint={tr('Their Force Disposition (optional)')}
        eyebrow={tr('LOG BATTLE · OPPONENT')}
        onPick={(opponentDisposition) => change({ opponentDisposition })}
      />
      <Text variant="caption" tone="muted">
        {me && opponent
          ? tr('The disposition matrix makes your primary mission {myMission}, and theirs {oppMission}.', {
              myMission: tg(me),
              oppMission: tg(opponent),
            })
          : tr('Both dispositions together decide each primary mission, so mission win rates need the pair.')}
      </Text>
    </>
  )
}

interface DispositionProps {
  /**
   * The untranslated name from `DISPOSITIONS`, or an empty string if none is chosen.
   */
  value: string
  hint: string
  eyebrow: string
  /**
   * Gets an empty string when the player picks the row for an unknown or unused disposition.
   */
  onPick: (name: string) => void
}

/**
 * One side's choice: a button that opens a sheet of dispositions. It keeps no copy of the value,
 * so the button shows a new name only after the caller has stored it and passed it back. Without a
 * value the button shows `hint` as a placeholder.
 */
function Disposition({ value, hint, eyebrow, onPick }: DispositionProps) {
  const { accent } = useFactionTheme().faction
  const sheet = useSheetController<'choices'>()
  // One pick completes the choice, so the sheet closes right after it.
  const pick = (name: string) => {
    onPick(name)
    sheet.close()
  }
  return (
    <>
      <FieldButton
        label={value ? tg(value) : hint}
        lines={2}
        placeholder={!value}
        {...sheet.way('choices')}
      />
      <SheetHost of={sheet}>
        {(_, isOpen) => (
          <PickerSheet
            visible={isOpen}
            onClose={sheet.close}
            eyebrow={eyebrow}
            title={tr('Force Disposition')}
          >
            <PickerRow label={tr('Unknown / Not Used')} onPress={() => pick('')} />
            {DISPOSITIONS.map((name) => (
              <PickerRow
                key={name}
                label={tg(name)}
                colour={accent}
                chosen={name === value}
                onPress={() => pick(name)}
              />
            ))}
          </PickerSheet>
        )}
      </SheetHost>
    </>
  )
}
