import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { Field } from '@/ui/Field'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { NECRO_FACTIONS } from '../data/factions'
import { NAME_MAX } from '../lists/gang'

// Form fields for a gang's name and type, used when it is founded and to correct them later.

interface GangNameFieldProps {
  name: string
  onChange: (name: string) => void
}

export const GangNameField = ({ name, onChange }: GangNameFieldProps) => (
  <Labelled tone="muted" label={tr('Name')}>
    <Field
      label={tr('Gang name')}
      placeholder={tr('The gang’s name')}
      value={name}
      onChangeText={(text) => onChange(cutText(text, NAME_MAX))}
    />
  </Labelled>
)

/** The books with the types of gang. Their titles are the same in every language. */
const books = () =>
  [
    { id: 'underhive', title: 'Gangs of the Underhive' },
    { id: 'outlands', title: 'Gangs of the Outlands' },
    { id: 'other', title: tr('Other') },
  ] as const

interface GangTypesProps {
  chosen: string | undefined
  onChange: (factionId: string) => void
}

export const GangTypes = ({ chosen, onChange }: GangTypesProps) =>
  books().map(({ id: book, title }) => (
    <Labelled key={book} tone="muted" label={title}>
      {NECRO_FACTIONS.filter((faction) => faction.book === book).map(({ id, name }) => (
        <ChoiceRow key={id} radio selected={id === chosen} onPress={() => onChange(id)}>
          <Text numberOfLines={1} style={rowStyles.name}>
            {tr(name)}
          </Text>
          <ChoiceCheck on={id === chosen} />
        </ChoiceRow>
      ))}
    </Labelled>
  ))
