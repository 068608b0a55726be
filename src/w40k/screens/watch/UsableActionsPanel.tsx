/*
 * Lists what the player could play at the current position and turns a press into a request
 * through onAsk. It keeps no state of its own: the caller supplies the plays, and isAsked says
 * which of them are waiting for an answer. Each row derives its look, its title and whether it can
 * be pressed from those two sources.
 */
import { View } from 'react-native'
import { tg, tgRule } from '@/i18n/content'
import { joinWithColon, tr, trk } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { StratagemOrAbility } from '@/w40k/battle/room/watching'
import type { WatchedBattlePosition } from '@/w40k/battle/rules/formats/doubles'
import { phaseLabel } from '@/w40k/battle/rules/rows/phaseTexts'

/**
 * Texts are only marked for translation here; buttonTitle translates them when it runs. There is
 * no entry for 'phase', because such plays show their cost instead.
 */
const USE = { round: trk('USE (ROUND)'), turn: trk('USE (TURN)'), battle: trk('USE IT') } as const
/**
 * The most lines of rules text that a row shows before it is cut off.
 */
const LINES = { stratagem: 3, ability: 4 }

interface PlaysPanelProps {
  plays: readonly StratagemOrAbility[]
  position: WatchedBattlePosition
  cp: number
  isAsked: (play: StratagemOrAbility) => boolean
  onAsk: (play: StratagemOrAbility) => void
}

/**
 * Stratagems and abilities that this player can use now. The teammate's phone, which tracks the battle, records them.
 */
export function UsableActionsPanel({ plays, position, cp, isAsked, onAsk }: PlaysPanelProps) {
  const { round, phase, ourTurn } = position
  // Gives false if no play is of this kind, which React renders as nothing, so no label stands
  // above an empty group.
  const group = (label: string, kind: StratagemOrAbility['kind']) => {
    const rows = plays.filter((play) => play.kind === kind)
    return (
      rows.length > 0 && (
        <View style={styles.group}>
          <Text variant="label" tone="muted">
            {label}
          </Text>
          {rows.map((play) => (
            <PlayRow key={play.row.id} play={play} asked={isAsked(play)} onAsk={() => onAsk(play)} />
          ))}
        </View>
      )
    )
  }
  return (
    <Panel title={tr('Your Turn To Act · Round {round} · {phase}', { round, phase: phaseLabel(phase) })}>
      <View style={styles.panel}>
        <Text variant="caption" tone="secondary">
          {tr('{v} The pair shares {cp} CP.', {
            v: ourTurn ? tr('Your pair is the active player.') : tr('Their turn: these are your responses.'),
            cp,
          })}
        </Text>
        {group(tr('STRATAGEMS'), 'stratagem')}
        {group(tr('DON’T FORGET'), 'ability')}
        {!plays.length && (
          <Text variant="caption" tone="muted">
            {tr('Nothing of yours to play in this phase.')}
          </Text>
        )}
      </View>
    </Panel>
  )
}

/**
 * Used goes before asked, so a recorded use replaces the waiting text at once. After that the
 * limit decides: 'phase' with a cost of 1 gives "1 CP", a missing cost gives "0 CP", and 'turn'
 * gives "USE (TURN)".
 */
function buttonTitle({ kind, row, isUsed, limit }: StratagemOrAbility, asked: boolean): string {
  if (isUsed) return kind === 'stratagem' ? tr('SPENT') : tr('USED')
  if (asked) return tr('ASKING…')
  return limit === 'phase' || !limit ? tr('{cost} CP', { cost: row.cost ?? 0 }) : tr(USE[limit])
}

function PlayRow({ play, asked, onAsk }: { play: StratagemOrAbility; asked: boolean; onAsk: () => void }) {
  useThemeRepaint()
  const { row, kind, isUsed, isTooDear, limit } = play
  // A play that costs too much is disabled and faded too, but its title stays the same, so the
  // player still sees the price.
  const isOff = isUsed || asked || isTooDear
  // Stratagems name their owners, abilities the unit they come from. If neither is known, the line
  // is left out.
  const from = kind === 'stratagem' ? row.owners?.join(' · ') : row.unit && tg(row.unit)
  // A count appears only above 1, so 3 gives "×3". Rows without a limit have no button and serve
  // as reminders.
  return (
    <View style={styles.row}>
      <View style={[styles.texts, isOff && styles.faint]}>
        <Text variant="subheading">
          {tgRule(row.name)}
          {(row.count ?? 1) > 1 && ` ×${row.count}`}
        </Text>
        <Text variant="caption" tone="secondary" numberOfLines={LINES[kind]}>
          {tg(row.text)}
        </Text>
        {from && (
          <Text variant="caption" tone="muted">
            {from}
          </Text>
        )}
      </View>
      {limit && (
        <AccentButton
          size="sm"
          variant="outline"
          disabled={isOff}
          title={buttonTitle(play, asked)}
          accessibilityLabel={joinWithColon(tgRule(row.name), buttonTitle(play, asked))}
          onPress={onAsk}
        />
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  panel: { gap: Spacing.three },
  group: { gap: Spacing.two },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  faint: { opacity: 0.6 },
  texts: { flex: 1, minWidth: 0 },
}))
