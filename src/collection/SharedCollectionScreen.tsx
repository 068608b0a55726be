/*
 * Loads the collection behind a share link and shows it without any controls for editing: the
 * wishlist first, then a collapsible group for each shelf. The token from the route is parsed and
 * given to a hook, whose answer is either the collection or one of three words that choose a
 * message. Only a failed read offers another try, which makes the hook ask again with the same
 * token. Wishlist and shelves draw their units with the same line component, which shows the hobby
 * progress on a shelf and the shelf's name in the wishlist.
 */
import { useLocalSearchParams } from 'expo-router'
import { useReducer, useState } from 'react'
import { View } from 'react-native'
import { tg, tgHeresy } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { CollapsibleGroup, useCollapsedGroups } from '@/ui/Collapsible'
import { EmptyState } from '@/ui/EmptyState'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { factionTheme, factionTitle } from './factionNames'
import { HobbyBar, hobbyProgressText } from './Hobby'
import { HH3 } from './records'
import { modelCountText } from './ShelfCount'
import {
  readSharedCollection,
  type SharedCollection,
  type SharedShelf,
  type SharedUnit,
} from './sharedCollection'
import { parseShareToken } from './sharing'

/**
 * The words are the states without data, so `typeof answer === 'object'` is enough to recognize a
 * loaded collection. 'ended' stands for a missing token as well as for a link under which nothing
 * was found, while 'failed' means that the read was rejected.
 */
type Answer = 'asking' | 'failed' | 'ended' | SharedCollection

/**
 * `retry` only raises a counter that the effect depends on, which runs the read again. The former
 * answer stays on screen until the next one arrives.
 */
function useSharedCollection(token: string | undefined): [Answer, retry: () => void] {
  const [answer, setAnswer] = useState<Answer>('asking')
  // The number itself has no meaning; it only has to differ from the last one.
  const [round, retry] = useReducer((rounds: number) => rounds + 1, 0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each retry asks again
  usePageEffect(() => {
    // Each run of the effect has its own flag, set by its cleanup. A late answer for a former
    // token or round is dropped, so it can't replace a newer one.
    let gone = false
    const tell = (next: Answer) => {
      if (!gone) setAnswer(next)
    }
    // Without a token nothing is requested. The undefined result takes the same path as a link
    // that finds nothing and becomes 'ended'.
    const reading = token ? readSharedCollection(token) : Promise.resolve(undefined)
    reading.then(
      (found) => tell(found ?? 'ended'),
      () => tell('failed'),
    )
    return () => {
      gone = true
    }
  }, [token, round])
  return [answer, retry]
}

/** Shows somebody's current collection to anyone who has the link. */
export function SharedCollectionScreen() {
  const { token } = useLocalSearchParams<{ token?: string }>()
  // The hook gets a plain string, which its effect compares by value, so rendering again with the
  // same link doesn't read the collection again.
  const [answer, retry] = useSharedCollection(parseShareToken(token))
  if (typeof answer === 'object') return <Shown collection={answer} />
  return (
    <Screen>
      <ScreenHeader title={tr('Shared Collection')} />
      {answer === 'asking' && <Text tone="muted">{tr('Opening the collection…')}</Text>}
      {answer === 'ended' && (
        <EmptyState
          accent
          title={tr('Nothing Shared Here')}
          text={tr('This link no longer opens a collection. Ask whoever sent it for a new one.')}
        />
      )}
      {answer === 'failed' && (
        <EmptyState
          accent
          title={tr('Not Loaded')}
          text={tr('Couldn’t reach Quorvel to open that link. Check your connection and try again.')}
        >
          <AccentButton fullWidth title={tr('Try Again')} onPress={retry} />
        </EmptyState>
      )}
    </Screen>
  )
}

/**
 * The message for an empty collection needs both lists to be empty; a wishlist alone is shown
 * without it. Keys in the wishlist combine edition, faction and unit because that list mixes games
 * and factions, whereas on one shelf the unit's id will do.
 */
function Shown({ collection: { owner, shelves, wishlist } }: { collection: SharedCollection }) {
  const { isOpen, toggle } = useCollapsedGroups()
  return (
    <Screen>
      <ScreenHeader overline={tr('Shared Collection')} title={owner ?? tr('A player')} />
      {!shelves.length && !wishlist.length && (
        <EmptyState
          title={tr('Nothing Here Yet')}
          text={tr('This collection shows no models at the moment.')}
        />
      )}
      {wishlist.length > 0 && (
        <Panel
          accent
          title={tr('Wishlist')}
          headerRight={`${wishlist.length} ${trn(wishlist.length, 'unit', 'units')}`}
        >
          <View style={styles.rows}>
            {wishlist.map((unit) => (
              <UnitLine
                key={`${unit.edition} ${unit.factionId} ${unit.unitId}`}
                unit={unit}
                count={unit.want}
              />
            ))}
          </View>
        </Panel>
      )}
      {shelves.map((shelf) => (
        <CollapsibleGroup
          key={shelf.key}
          label={shelfName(shelf)}
          count={shelf.models}
          noun={trn(shelf.models, 'model', 'models')}
          tint={factionTheme(shelf.factionId, shelf.edition)?.accent}
          open={isOpen(shelf.key)}
          onToggle={() => toggle(shelf.key)}
        >
          <View style={styles.rows}>
            {shelf.items.map((unit) => (
              <UnitLine key={unit.unitId} unit={unit} count={unit.owned} withHobby />
            ))}
          </View>
        </CollapsibleGroup>
      ))}
    </Screen>
  )
}

/**
 * Names the game for Horus Heresy shelves only, since a shared collection can hold shelves of both
 * games. It takes just the two fields it needs, so that a unit can be passed as well as a shelf.
 */
const shelfName = ({ factionId, edition }: Pick<SharedShelf, 'factionId' | 'edition'>): string =>
  factionTitle(factionId, edition) + (edition === HH3 ? ` (${tr('The Horus Heresy')})` : '')

interface UnitLineProps {
  unit: SharedUnit
  /**
   * The number wanted in the wishlist, or the number owned on a shelf.
   */
  count: number
  /**
   * Set for units on a shelf. Without it the line names the unit's shelf, as the wishlist has no
   * heading for each faction.
   */
  withHobby?: boolean
}

function UnitLine({ unit, count, withHobby = false }: UnitLineProps) {
  const { faction } = useFactionTheme()
  // A faction without a theme of its own borrows the accent of the theme in use.
  const accent = accentOnPage(factionTheme(unit.factionId, unit.edition)?.accent ?? faction.accent)
  const { painted, built, onSprue } = unit.hobby
  // Tallies of 0, 0 and 0 mean that nothing was recorded, so no empty bar is drawn; a single model
  // on its sprue is enough to show one.
  const isTracked = withHobby && painted + built + onSprue > 0
  return (
    <View style={styles.unit}>
      <View style={styles.line}>
        <Text variant="subheading" style={styles.name}>
          {unit.edition === HH3 ? tgHeresy(unit.name) : tg(unit.name)}
        </Text>
        <Text variant="bodySm" color={accent}>
          {modelCountText(count)}
        </Text>
      </View>
      {!withHobby && (
        <Text variant="caption" tone="muted">
          {shelfName(unit)}
        </Text>
      )}
      {isTracked && (
        <>
          <Text variant="caption" tone="muted">
            {hobbyProgressText(unit.hobby)}
          </Text>
          <HobbyBar tally={unit.hobby} accent={accent} />
        </>
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  rows: { gap: Spacing.three },
  unit: { gap: Spacing.one },
  line: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.two },
  name: { flex: 1, minWidth: 0 },
}))
