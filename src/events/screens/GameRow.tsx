import type { ReactNode } from 'react'
import { View } from 'react-native'
import type { Pairing } from '@/events/records'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { useEvent } from './EventProvider'

/** A row that is highlighted if it is the reader's own. */
export function HighlightableRow({
  mine,
  faded,
  children,
}: {
  mine: boolean
  faded?: boolean
  children: ReactNode
}) {
  const { accent } = useFactionTheme().faction
  return (
    <View style={[styles.row, mine && { backgroundColor: hexToRgba(accent, 0.12) }, faded && styles.faded]}>
      {children}
    </View>
  )
}

interface GameNamesProps {
  game: Pick<Pairing, 'p1' | 'p2' | 'result'>
  /** Needed if `p1` and `p2` can be teams. */
  nameOf?: (id: string | null) => string
}

/** Who played whom, the winner in green. */
export function GameOpponents({ game: { p1, p2, result }, ...names }: GameNamesProps) {
  const event = useEvent()
  const nameOf = names.nameOf ?? event.nameOf
  const name = (entry: string, seat: 'p1' | 'p2') => (
    <Text variant="bodySm" tone={result === seat ? 'success' : 'primary'}>
      {nameOf(entry)}
    </Text>
  )
  return (
    <Text variant="bodySm" tone="muted">
      {name(p1, 'p1')}
      {p2 !== null && ` ${tr('vs')} `}
      {p2 !== null && name(p2, 'p2')}
    </Text>
  )
}

export const GameScore = ({ game: { p1Score = 0, p2Score = 0 } }: { game: Pairing }) => (
  <Text variant="mono">
    {p1Score}
    <Text variant="mono" tone="muted">
      {' - '}
    </Text>
    {p2Score}
  </Text>
)

export const useIsOwnGame = () => {
  const { me } = useEvent()
  return ({ p1, p2 }: Pairing): boolean => me !== undefined && (p1 === me.id || p2 === me.id)
}

const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 36,
    // The highlight reaches past the text, which stays aligned with the rest of the panel.
    marginHorizontal: -Spacing.two,
    paddingHorizontal: Spacing.two,
    paddingVertical: Spacing.one,
    borderRadius: Radius.sm,
  },
  faded: { opacity: 0.5 },
}))
