import { View } from 'react-native'
import { VENUE_KIND_LABEL } from '@/community/labels'
import type { VenueKind } from '@/community/records'
import { tr } from '@/i18n/tr'
import { Chip } from '@/ui/Chip'
import { rowStyles } from '@/ui/rowStyles'
import { TextField } from '@/ui/TextField'

/** Fields shared by the forms for adding and for editing a venue. */
export interface VenueForm {
  name: string
  kind: VenueKind
  address: string
  city: string
  country: string
}

interface VenueFieldsProps {
  form: VenueForm
  change: (patch: Partial<VenueForm>) => void
  /** Whether the venue can be a home. A public venue can't, since homes stay private. */
  offersHome: boolean
}

const KINDS = Object.keys(VENUE_KIND_LABEL) as VenueKind[]

export function VenueFields({ form, change, offersHome }: VenueFieldsProps) {
  return (
    <>
      <TextField
        // Focus the field to scroll the form of a new venue into view, since it opens below the button.
        autoFocus={!form.name}
        accessibilityLabel={tr('Name')}
        placeholder={tr('Name, e.g. Dragon Master Games')}
        maxLength={80}
        value={form.name}
        onChangeText={(name) => change({ name })}
      />
      <View accessibilityRole="radiogroup" style={rowStyles.pills}>
        {KINDS.filter((kind) => offersHome || kind !== 'home').map((kind) => (
          <Chip
            key={kind}
            small
            role="radio"
            label={tr(VENUE_KIND_LABEL[kind]).toUpperCase()}
            on={kind === form.kind}
            onPress={() => change({ kind })}
          />
        ))}
      </View>
      <TextField
        accessibilityLabel={tr('Street and number (optional)')}
        placeholder={tr('Street and number (optional)')}
        maxLength={120}
        value={form.address}
        onChangeText={(address) => change({ address })}
      />
      <View style={rowStyles.row}>
        <View style={rowStyles.name}>
          <TextField
            accessibilityLabel={tr('City')}
            placeholder={tr('City')}
            maxLength={60}
            value={form.city}
            onChangeText={(city) => change({ city })}
          />
        </View>
        <View style={rowStyles.name}>
          <TextField
            accessibilityLabel={tr('Country')}
            placeholder={tr('Country')}
            maxLength={60}
            value={form.country}
            onChangeText={(country) => change({ country })}
          />
        </View>
      </View>
    </>
  )
}
