import { useRouter } from 'expo-router'
import { useState } from 'react'
import { type StyleProp, View, type ViewStyle } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import type { Place } from './places'
import type { Venue } from './records'
import { listHomeVenues } from './service/profiles'
import { searchVenues } from './service/venues'
import { useAnswer } from './useAnswer'

interface CenterChooserProps {
  onPick: (place: Place) => void
  style?: StyleProp<ViewStyle>
}

/** Takes a venue as the centre of a search. */
export function CenterChooser({ onPick, style }: CenterChooserProps) {
  const [open, setOpen] = useState(false)
  const [text, setText] = useState('')
  const pick = (place: Place) => {
    setOpen(false)
    setText('')
    onPick(place)
  }
  if (open)
    return (
      <VenuePicker
        text={text}
        onChangeText={setText}
        onPick={pick}
        onClose={() => setOpen(false)}
        style={style}
      />
    )
  return (
    <View style={style}>
      <AccentButton fullWidth variant="ghost" title={tr('Centre on a Venue')} onPress={() => setOpen(true)} />
    </View>
  )
}

const SHORTEST_SEARCH = 2
const MOST_FOUND = 8

interface VenuePickerProps extends CenterChooserProps {
  text: string
  onChangeText: (text: string) => void
  onClose: () => void
}

function VenuePicker({ text, onChangeText, onPick, onClose, style }: VenuePickerProps) {
  useThemeRepaint()
  const router = useRouter()
  const userId = useAuth().user?.id
  const homes = useAnswer(userId, () => listHomeVenues(userId!)).data ?? []
  const typed = text.trim().length >= SHORTEST_SEARCH
  const search = useAnswer(typed ? text : undefined, () => searchVenues(text, MOST_FOUND))
  const found = (typed && !search.error && search.latest) || []
  const [unpinned, setUnpinned] = useState<Venue>()

  const pick = (venue: Venue) => {
    const { lat, lng, city, name } = venue
    if (lat === undefined || lng === undefined) setUnpinned(venue)
    else onPick({ lat, lng, city: city || name })
  }
  return (
    <View style={[styles.picker, style]}>
      <Venues venues={homes} labelOf={({ name }) => `★ ${name}`} onPick={pick} />
      <TextField
        autoFocus
        autoCorrect={false}
        accessibilityLabel={tr('Venue name or city')}
        placeholder={tr('Venue name or city')}
        value={text}
        onChangeText={onChangeText}
      />
      <Venues
        venues={found}
        labelOf={({ name, city }) => (city ? `${name} · ${city}` : name)}
        onPick={pick}
      />
      {unpinned && (
        <>
          <Text variant="bodySm" tone="warning" accessibilityLiveRegion="polite">
            {tr('{name} has no pin yet. Open its page and pin it, or pick another.', { name: unpinned.name })}
          </Text>
          <AccentButton
            size="sm"
            variant="outline"
            title={tr('Open {store}', { store: unpinned.name })}
            onPress={() => router.push({ pathname: '/community/venue/[id]', params: { id: unpinned.id } })}
          />
        </>
      )}
      <AccentButton fullWidth variant="ghost" title={tr('Cancel')} onPress={onClose} />
    </View>
  )
}

interface VenuesProps {
  venues: readonly Venue[]
  labelOf: (venue: Venue) => string
  onPick: (venue: Venue) => void
}

function Venues({ venues, labelOf, onPick }: VenuesProps) {
  if (!venues.length) return null
  return (
    <View style={styles.venues}>
      {venues.map((venue) => (
        <Chip
          key={venue.id}
          small
          on={false}
          label={labelOf(venue).toUpperCase()}
          onPress={() => onPick(venue)}
        />
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  picker: { gap: Spacing.two },
  venues: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
