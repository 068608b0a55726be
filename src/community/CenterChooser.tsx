/*
 * Shows a button that opens a venue picker in its place, and hands the chosen venue to the caller
 * as a `GeoLocation`. `CenterChooser` holds whether the picker is open and what has been typed.
 * `VenuePicker` offers the player's home venues as chips above a search field, and both lead to
 * the same check for coordinates. Only a venue that has them reaches `onPick`, which also closes
 * the picker.
 */
import { useState } from 'react'
import { type StyleProp, View, type ViewStyle } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import type { GeoLocation } from './places'
import type { Venue } from './records'
import { listHomeVenues } from './service/profiles'
import { useQuery } from './useQuery'
import { VenueFinder } from './VenueFinder'

interface CenterChooserProps {
  onPick: (place: GeoLocation) => void
  style?: StyleProp<ViewStyle>
}

/** Lets the player choose a venue as the centre of a search. */
export function CenterChooser({ onPick, style }: CenterChooserProps) {
  const [open, setOpen] = useState(false)
  // Kept here rather than in the picker, so the typed text is still there when the player cancels
  // and opens the picker again. Only a pick clears it.
  const [text, setText] = useState('')
  const pick = (place: GeoLocation) => {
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

/**
 * `onPick` is inherited, but here it is the wrapper that closes the picker before it tells the
 * caller.
 */
interface VenuePickerProps extends CenterChooserProps {
  text: string
  onChangeText: (text: string) => void
  onClose: () => void
}

function VenuePicker({ text, onChangeText, onPick, onClose, style }: VenuePickerProps) {
  useThemeRepaint()
  const wayTo = useWayToPage()
  const userId = useAuth().user?.id
  // While there is no data, the list is empty and the row of chips is left out.
  const homes = useQuery(userId, () => listHomeVenues(userId!)).data ?? []
  // The last venue pressed that has no coordinates. It makes the warning and the link to the
  // venue's page appear, and is forgotten when the picker closes.
  const [unpinned, setUnpinned] = useState<Venue>()

  const pick = (venue: Venue) => {
    const { lat, lng, city, name } = venue
    // Compares with undefined because 0 is a valid latitude or longitude. A venue at lat 51.5, lng
    // 0 is passed on, while one without `lng` brings up the warning and leaves the picker open. If
    // the city is missing or empty, the venue's name stands in for it.
    if (lat === undefined || lng === undefined) setUnpinned(venue)
    else onPick({ lat, lng, city: city || name })
  }
  return (
    <View style={[rowStyles.column, style]}>
      {homes.length > 0 && (
        <View style={rowStyles.pills}>
          {homes.map((venue) => (
            <Chip
              key={venue.id}
              small
              on={false}
              label={`★ ${venue.name.toUpperCase()}`}
              onPress={() => pick(venue)}
            />
          ))}
        </View>
      )}
      <VenueFinder
        autoFocus
        capitals
        placeholder={tr('Venue name or city')}
        value={text}
        onChangeText={onChangeText}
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
            {...wayTo('community/venue/[id]', { id: unpinned.id })}
          />
        </>
      )}
      <AccentButton fullWidth variant="ghost" title={tr('Cancel')} onPress={onClose} />
    </View>
  )
}
