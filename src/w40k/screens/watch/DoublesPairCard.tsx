/*
 * Draws one pair's half of the battle from two independent sources: the received state gives the
 * scores and cards, and the armies give the colours, the Battle Ready line and the army sheets.
 * Either can be missing, so the card also works before a state has arrived or when the armies are
 * unknown. Opening a unit from an army sheet stores the watched army first and passes the result
 * on in the route.
 */
import { useRouter } from 'expo-router'
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { useListArt } from '@/ui/factionArt'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import type { LiveState } from '@/w40k/battle/link/messages'
import { isCombatPatrolType } from '@/w40k/battle/rules/formats/gameTypes'
import { BATTLE_READY_VP, isBattleReady } from '@/w40k/data/missions'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { ArmySheetButton } from '../army/ArmySheetButton'
import { holdWatchedArmy } from '../shared/viewedArmies'

const CARDS_SHOWN = 4

interface PairCardProps {
  side: Side
  title: string
  state?: LiveState
  armies: readonly SharedArmy[]
  /** Id of the player's own list, which is shown with their own art. */
  ownListId?: string
}

/** One side of the battle: its score, its cards and its armies. */
export function DoublesPairCard({ side, title, state, armies, ownListId }: PairCardProps) {
  const { faction } = useFactionTheme()
  // The first army sets the colour of the whole panel. With no army, or a faction that has no
  // entry, the app's current theme is used.
  const accent = Factions[armies[0]?.faction ?? '']?.accent ?? faction.accent
  // Rounds of 5 and 10 points give 15; with 8 secondary points the VP figure below shows 23.
  const primary = state?.primaryRounds?.reduce((sum, points) => sum + points, 0) ?? 0
  // Discarded cards are removed before the cut, so they don't take up places. With six events, one
  // of them discarded, the last four of the remaining five are shown.
  const drawn = state?.secondaryEvents.filter(({ discarded }) => !discarded).slice(-CARDS_SHOWN) ?? []
  // The figures are undefined, not 0, while there is no state, so that an unknown score doesn't
  // look like a real zero. The length check before every() is needed because every() is true for
  // an empty array, which would mark an unknown pair as Battle Ready.
  return (
    <Panel title={title} accentColor={accent}>
      <View style={styles.card} testID={`pair-${side}`}>
        <View style={styles.scores}>
          <Figure label={tr('VP')} value={state && primary + state.me.secondary} />
          <Figure label={tr('PRIMARY')} value={state && primary} />
          {state?.setup && !isCombatPatrolType(state.setup.gameType) && (
            <Figure label={tr('SECONDARY')} value={state.me.secondary} />
          )}
          <Figure label={tr('CP')} value={state?.me.cp} />
        </View>
        {state && armies.length > 0 && armies.every((army) => isBattleReady(army.battleReady)) && (
          <Text variant="caption" tone="success">
            {tr('✓ Battle Ready +{BATTLE_READY_VP}', { BATTLE_READY_VP })}
          </Text>
        )}
        {drawn.length > 0 && (
          <View>
            <Text variant="label" tone="muted">
              {tr('ACTIVE SECONDARIES')}
            </Text>
            {drawn.map(({ id, name, points }) => (
              <Text key={id} variant="bodySm">
                {points ? tr('{name}  ·  {points} VP', { name: tg(name), points }) : tg(name)}
              </Text>
            ))}
          </View>
        )}
        {armies.map((army, at) => (
          <WatchedArmy key={at} army={army} isOwn={ownListId !== undefined && army.listId === ownListId} />
        ))}
      </View>
    </Panel>
  )
}

/**
 * Only a missing value becomes "n/a"; a score of 0 is shown as 0 because of the ?? operator.
 */
function Figure({ label, value }: { label: string; value: number | undefined }) {
  return (
    <View style={styles.figure}>
      <Text variant="heading">{value ?? tr('n/a')}</Text>
      <Text variant="label" tone="muted">
        {label}
      </Text>
    </View>
  )
}

function WatchedArmy({ army, isOwn }: { army: SharedArmy; isOwn: boolean }) {
  const router = useRouter()
  const { faction } = useFactionTheme()
  const colours = Factions[army.faction] ?? faction
  // A hook can't be called conditionally, so the condition sits inside the selector. For the other
  // players' armies it returns undefined, and the art found below isn't used as their image.
  const list = useRosters((state) => (isOwn && army.listId ? state.getRoster(army.listId) : undefined))
  const art = useListArt(list, army.faction)
  // The army is stored at the press, not on render, and the returned value travels as the view
  // parameter. The extra parameters tell the two kinds of link apart: uid picks out one unit of
  // the army, since several can share a unitId, while spawned marks a sheet opened by reference.
  const wayToSheet = (id: string, factionId: string, more: Record<string, string>): PressHandlers => ({
    onPress() {
      const params = { id, faction: factionId, edition: army.edition, view: holdWatchedArmy(army), ...more }
      router.push({ pathname: '/unit/[id]', params })
    },
  })
  return (
    <ArmySheetButton
      sharedArmy={army}
      factionId={army.faction}
      image={isOwn ? art.image : undefined}
      tint={colours.accent}
      tintBright={colours.accentBright}
      playerName={army.displayName || tg(army.name)}
      sub={tg(army.name)}
      sub2={tr('{factionName} · {points} pts', { factionName: tg(army.factionName), points: army.points })}
      wayToUnit={({ ru, factionId }) => wayToSheet(ru.unitId, factionId, { uid: ru.uid })}
      wayToReference={({ unitId, factionId }) => wayToSheet(unitId, factionId, { spawned: '1' })}
    />
  )
}

const styles = themedSheet(() => ({
  card: { gap: Spacing.three },
  scores: { flexDirection: 'row', gap: Spacing.two },
  figure: { flex: 1, alignItems: 'center' },
}))
