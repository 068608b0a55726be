/*
 * Shows the army of each side and opens it in a sheet as it was played. Both armies are worked out
 * from the battle record, and the player's also from the current roster, then kept by side so that
 * one sheet can serve both. Changes to the opponent's list go back through `updateBattle`, which
 * takes the result of a helper that adds or removes that list. Saving the player's own army takes
 * another path: it waits for the datasheets, rebuilds the list, imports it and opens the new
 * roster.
 */
import { useRouter } from 'expo-router'
import { useMemo, useRef } from 'react'
import { View } from 'react-native'
import { formatBattleDate } from '@/battle/battleDate'
import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { accentForMode, Factions } from '@/theme/factionThemes'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { paletteMode, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { Panel } from '@/ui/Panel'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import type { BattleRecord } from '@/w40k/battle/records'
import {
  canAddListAfterGame,
  listAddedAfterGame,
  myPlayedArmy,
  opponentArmy,
  withListAfterGame,
  withoutListAfterGame,
} from '@/w40k/battle/report/armies'
import { factionName, myFactionName, partnerFactionName, playerNames } from '@/w40k/battle/report/facts'
import { playedList } from '@/w40k/battle/report/playedList'
import { datasheetsProblem, ensureDatasheets, useDatasheetsOf } from '@/w40k/data/downloads'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { ArmySheet } from '../army/ArmySheet'
import { showLeftOutUnits } from '../import/tellLeftOut'
import { PasteListSheet } from '../shared/PasteListSheet'
import { ReportRow } from './ReportRow'
import { sideColours } from './sideColours'

/** The armies of both sides. Tapping one opens it as it was played. */
export function MatchupPanel({ battle }: { battle: BattleRecord }) {
  useThemeRepaint()
  const { id, rosterId = '', rosterName, opponentName, opponentFactionId } = battle
  const roster = useRosters((state) => state.getRoster(rosterId))
  const updateBattle = useBattles((state) => state.updateBattle)
  const saveAsNew = useSaveAsNew(battle)
  const sheet = useSheetController<Side>()
  const pasting = useSheetController<'list'>()
  // The copy stored with the battle decides the edition. The roster as it is today is only a
  // fallback for a battle without a copy.
  const edition = battle.myList?.edition ?? roster?.edition
  const version = useDatasheetsOf(edition)
  // biome-ignore lint/correctness/useExhaustiveDependencies: prices are read from the datasheets, which change with `version`
  const { army: mine, note } = useMemo(() => myPlayedArmy(battle, roster), [battle, roster, version])
  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  const theirs = useMemo(() => opponentArmy(battle), [battle, version])

  const { markOf, inks } = sideColours(battle)
  const names = playerNames(battle)
  const armies = { me: mine, opponent: theirs }

  // The sheet closes before the question appears, so that it isn't left open on a list that is
  // about to be removed. Cancelling keeps the list, but doesn't open the sheet again.
  const removeList = () => {
    sheet.close()
    confirm({
      title: tr('Remove Their List?'),
      message: tr('The list you added comes off this game. You can paste it again.'),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        {
          text: tr('Remove'),
          style: 'destructive',
          onPress: () => updateBattle(id, withoutListAfterGame(battle)),
        },
      ],
    })
  }

  // Extra buttons for the army sheet, by side. The player's army can be saved only if the battle
  // holds a copy of it and the army on show isn't marked `live`. The opponent's list can be
  // removed only if it was added after the game.
  const actions = {
    me: battle.myList && !mine?.live && (
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Save as a New List')}
        onPress={() => {
          sheet.close()
          void saveAsNew()
        }}
      />
    ),
    opponent: listAddedAfterGame(battle) && (
      <AccentButton fullWidth variant="outline" title={tr('Remove This List')} onPress={removeList} />
    ),
  }

  // Detachments stored with the battle come first; a missing or empty array falls back to those of
  // the current roster. A side without an army passes no handlers, so its row can't be tapped. The
  // army sheet stays rendered while `isOpen` is false and is told so through `visible`, but the
  // paste sheet is unmounted when it closes, so each opening starts afresh.
  return (
    <Panel title={tr('Matchup')}>
      <View style={styles.rows}>
        <ReportRow
          label={tr('Your army')}
          value={tg(rosterName)}
          sub={myFactionName(battle)}
          detachments={battle.myDetachments?.length ? battle.myDetachments : roster?.detachmentNames}
          accent={markOf('me')}
          note={note}
          wayToList={mine && sheet.way('me')}
        />
        <ReportRow
          label={tr('Opponent’s army')}
          value={names.opponent}
          sub={factionName(opponentFactionId)}
          detachments={battle.opponentDetachments}
          accent={markOf('opponent')}
          wayToList={theirs && sheet.way('opponent')}
        />
        {canAddListAfterGame(battle) && (
          <AccentButton fullWidth variant="outline" title={tr('Add Their List')} {...pasting.way('list')} />
        )}
        {battle.doubles && <Partners battle={battle} />}
      </View>
      <SheetHost of={sheet}>
        {(side, isOpen) =>
          armies[side] && (
            <ArmySheet
              visible={isOpen}
              onClose={sheet.close}
              {...armies[side]}
              note={side === 'me' ? note : undefined}
              pictured={side === 'me'}
              actions={actions[side]}
              factionId={side === 'me' ? battle.myFactionId : opponentFactionId}
              tint={inks[side]}
              tintBright={inks[side]}
              playerName={names[side]}
            />
          )
        }
      </SheetHost>
      <SheetHost of={pasting}>
        {(_, isOpen) =>
          isOpen && (
            <PasteListSheet
              playerName={opponentName}
              edition={edition}
              afterGame={{ factionId: opponentFactionId || undefined }}
              onUse={(pasted) => updateBattle(id, withListAfterGame(battle, pasted))}
              onClose={pasting.close}
            />
          )
        }
      </SheetHost>
    </Panel>
  )
}

/** Returns a function that makes a new list from the copy stored with the battle, and opens it. */
function useSaveAsNew(battle: BattleRecord) {
  const router = useRouter()
  const importRoster = useRosters((state) => state.importRoster)
  // A ref changes at once and without a render, so a second tap during the wait sees it and
  // returns. With state, two quick taps could both read the old value and make two lists.
  const isWaiting = useRef(false)
  return async () => {
    if (isWaiting.current) return
    isWaiting.current = true
    const edition = battle.myList?.edition
    try {
      // Nothing is imported before the datasheets are there. If they can't be had, the player is
      // told why and no list is made. The `finally` block also runs on that early return, so the
      // player can try again.
      await ensureDatasheets(edition)
    } catch (error) {
      confirm({ title: tr('Datasheets Unavailable'), message: datasheetsProblem(error, edition) })
      return
    } finally {
      isWaiting.current = false
    }
    const played = playedList(battle)
    if (!played) return
    const { rosterName, date } = battle
    const name = tr('{name} (as played {date})', { name: rosterName, date: formatBattleDate(date) })
    // `name` stands after the spread, so it replaces the name in the rebuilt roster. A list called
    // "Iron Fist" is saved as "Iron Fist (as played …)" with the date of the battle, which tells
    // it apart from the original.
    const id = importRoster({ ...played.roster, name })
    router.push({ pathname: '/roster/[id]', params: { id } })
    // Both messages come after the move to the new roster. A copy that isn't `whole` needs the
    // longer one, since it lost more than units.
    if (played.whole) showLeftOutUnits(played.lost)
    else tellWhatIsLost(played.lost)
  }
}

/**
 * The first paragraph is always shown. With no lost units the second entry is false and
 * `filter(Boolean)` drops it; otherwise a blank line separates the two.
 */
function tellWhatIsLost(lost: readonly string[]) {
  const lines = [
    tr(
      'This battle kept the names of the weapons, but not how many models carried each, nor which Leader was with which unit. Look through your units.',
    ),
    lost.length > 0 &&
      tr('These units are missing or have different wargear now: {units}.', {
        units: lost.map((name) => tg(name)).join(', '),
      }),
  ]
  confirm({ title: tr('Saved as a New List'), message: lines.filter(Boolean).join('\n\n') })
}

function Partners({ battle }: { battle: BattleRecord }) {
  const { myPartnerFactionId, opponentPartnerFactionId } = battle
  const { me, opponent } = playerNames(battle)
  // An id without an entry in `Factions` gives undefined, and `ReportRow` then draws no coloured
  // bar. A known accent is adapted to the light or dark mode in use.
  const accentOf = (id = '') => {
    const accent = Factions[id]?.accent
    return accent && accentForMode(accent, paletteMode())
  }
  return (
    <>
      <ReportRow
        label={tr('Format')}
        value={tr('Doubles 2v2')}
        sub={`${me} ${tr('vs {name}', { name: opponent })}`}
      />
      <ReportRow
        label={tr("Your partner's faction")}
        value={partnerFactionName(myPartnerFactionId)}
        accent={accentOf(myPartnerFactionId)}
      />
      <ReportRow
        label={tr("Their partner's faction")}
        value={partnerFactionName(opponentPartnerFactionId)}
        accent={accentOf(opponentPartnerFactionId)}
      />
    </>
  )
}

const styles = themedSheet(() => ({ rows: { gap: Spacing.three } }))
