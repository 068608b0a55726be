import { View } from 'react-native'
import { Chip } from '@/ui/Chip'
import { rowStyles } from '@/ui/rowStyles'
import { TextField, type TextFieldProps } from '@/ui/TextField'
import type { Venue } from './records'
import { SHORTEST_SEARCH } from './service/lookups'
import { searchVenues } from './service/venues'
import { useQuery } from './useQuery'

const MOST_FOUND = 8

/** Venues whose name or city contains the text. Earlier results stay until the new ones arrive. */
export function useVenueSearch(text: string): Venue[] {
  const typed = text.trim()
  const searches = typed.length >= SHORTEST_SEARCH
  const search = useQuery(searches ? typed : undefined, () => searchVenues(typed, MOST_FOUND))
  return (searches && !search.error && search.latest) || []
}

interface VenueFinderProps extends TextFieldProps {
  value: string
  /** Turns the search off, so that the field takes any text. */
  off?: boolean
  capitals?: boolean
  onPick: (venue: Venue) => void
}

/** Finds a venue by name or city as it is typed. */
export function VenueFinder({ off = false, capitals = false, onPick, ...field }: VenueFinderProps) {
  const found = useVenueSearch(off ? '' : field.value)
  const labelOf = ({ name, city }: Venue) => {
    const label = city ? `${name} · ${city}` : name
    return capitals ? label.toUpperCase() : label
  }
  return (
    <>
      <TextField accessibilityLabel={field.label ?? field.placeholder} autoCorrect={false} {...field} />
      {found.length > 0 && (
        <View style={rowStyles.pills}>
          {found.map((venue) => (
            <Chip key={venue.id} small on={false} label={labelOf(venue)} onPress={() => onPick(venue)} />
          ))}
        </View>
      )}
    </>
  )
}
