import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { useDebounced } from '@/ui/useDebounced'
import { isValidHandle, normalizeHandle } from './handles'
import type { PlayerHit } from './records'
import { searchPlayers } from './service/friends'
import { SHORTEST_SEARCH } from './service/lookups'
import { useQuery } from './useQuery'

/** Room for an "@" before the longest handle. */
const HANDLE_MAX = 25
const SEARCHED = 12
const MOST_OFFERED = 6

interface PlayerFinderProps {
  text: string
  onChangeText: (text: string) => void
  /** Label of the field. Needed if there is no `send` button that says what it is for. */
  label?: string
  /** Adds a button that submits the handle as typed, like the keyboard's return key. */
  send?: { title: string; onPress: () => void }
  /** Debounce time before the service is asked. */
  restMs?: number
  /** Filters the players who can be chosen. */
  among?: (players: PlayerHit[]) => PlayerHit[]
  /** Shown if nobody's handle begins with the text. */
  nobody?: string
  busy: boolean
  onPick: (player: PlayerHit) => void
}

/** Finds other players by handle as it is typed. */
export function PlayerFinder(props: PlayerFinderProps) {
  const { text, onChangeText, label, send, restMs = 250, among, nobody, busy, onPick } = props
  const handle = normalizeHandle(text)
  const asked = useDebounced(handle, restMs)
  const searches = handle.length >= SHORTEST_SEARCH
  const search = useQuery(searches ? asked : undefined, () => searchPlayers(asked, SEARCHED))
  const known = (searches && !search.error && search.latest) || []
  // Keep the results of an earlier text only if they fit the current one.
  const found = known.filter(({ username }) => username.startsWith(handle))
  const offered = (among?.(found) ?? found).slice(0, MOST_OFFERED)
  const field = (
    <TextField
      accessibilityLabel={label ?? tr('Handle')}
      placeholder={label ?? tr('@handle')}
      autoCapitalize="none"
      autoCorrect={false}
      maxLength={HANDLE_MAX}
      returnKeyType={send && 'send'}
      value={text}
      onChangeText={onChangeText}
      onSubmitEditing={send?.onPress}
    />
  )
  return (
    <>
      {send ? (
        <View style={rowStyles.row}>
          <View style={rowStyles.name}>{field}</View>
          <AccentButton
            variant="outline"
            title={send.title}
            disabled={busy || !isValidHandle(handle)}
            onPress={send.onPress}
          />
        </View>
      ) : (
        field
      )}
      {offered.length > 0 && (
        <View style={rowStyles.pills}>
          {offered.map((player) => (
            <Chip
              key={player.id}
              small
              on={false}
              label={[`@${player.username}`, player.displayName].filter(Boolean).join(' · ')}
              disabled={busy}
              onPress={() => onPick(player)}
            />
          ))}
        </View>
      )}
      {nobody && search.data?.length === 0 && asked === handle && (
        <Text variant="caption" tone="muted">
          {nobody}
        </Text>
      )}
    </>
  )
}
