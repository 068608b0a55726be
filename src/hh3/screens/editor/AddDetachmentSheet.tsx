import { type ReactNode, useMemo, useState } from 'react'
import { ScrollView, View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { ChoiceRow, choiceListStyle } from '@/ui/ChoiceRow'
import { Dialog } from '@/ui/Dialog'
import { Icon } from '@/ui/Icon'
import { Labelled } from '@/ui/Labelled'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import type { HH3Data, HH3DetachmentDef } from '../../data/records'
import type { DetachmentChoice } from '../../lists/detachments'
import { addDetachment, type NewDetachment } from '../../lists/detachments'
import { type DetachmentsForAlly, listName, slotsInWords } from '../../lists/editorRows'
import { detListOf } from '../../lists/force'
import type { HH3Roster } from '../../lists/records'
import { alliedLists, canBeFilled } from '../../lists/slotFilling'
import { forces } from '../../lists/useHH3Rosters'
import { useHH3Theme } from '../useHH3Theme'

interface AddDetachmentProps {
  data: HH3Data
  force: HH3Roster
  choices: readonly DetachmentChoice[]
  extensions: readonly DetachmentsForAlly[]
  onClose: () => void
}

export const AddDetachmentSheet = ({ visible, ...props }: AddDetachmentProps & { visible: boolean }) => (
  <Dialog visible={visible} onClose={props.onClose} testID="add-detachment">
    <Choices {...props} />
  </Dialog>
)

/** Remounted each time the sheet opens, so that it begins with the detachments. */
function Choices({ data, force, choices, extensions, onClose }: AddDetachmentProps) {
  useThemeRepaint()
  const [ally, setAlly] = useState<HH3DetachmentDef>()
  const fillable = useMemo(
    () => choices.filter(({ def }) => canBeFilled(data, force, def)),
    [data, force, choices],
  )
  const add = (def: HH3DetachmentDef, options?: NewDetachment) => {
    onClose()
    forces.edit(force.id, (now) => addDetachment(data, now, def.id, options))
  }
  const press = (def: HH3DetachmentDef) => (def.kind === 'allied' ? setAlly(def) : add(def))
  if (ally) {
    return (
      <>
        <SheetHeader eyebrow={tr('Horus Heresy')} title={tr('Choose The Allied Legion')} />
        {/* Without its own key, this list would open at the scroll position of the detachments. */}
        <Rows key="legions">
          {alliedLists(data, force, ally).map(({ id, name }) => (
            <Row key={id} list={id} title={tg(name)} onPress={() => add(ally, { legion: id })} />
          ))}
        </Rows>
      </>
    )
  }
  return (
    <>
      <SheetHeader eyebrow={tr('Horus Heresy')} title={tr('Add Detachment')} />
      <Rows>
        {fillable.map(({ def, blocked }) => (
          <Row
            key={def.id}
            title={blocked === undefined ? tg(def.name) : `${tg(def.name)} · ${blocked}`}
            caption={aboutOf(def)}
            dim={blocked !== undefined}
            onPress={() => press(def)}
          />
        ))}
        {extensions.map(({ ally: contingent, defs }) => {
          const { key } = contingent
          const legion = detListOf(force, contingent)
          const open = defs.filter((def) => canBeFilled(data, force, def, contingent))
          if (!open.length) return null
          return (
            <Labelled
              key={key}
              label={tr('Extend {v} Contingent', { v: legion ? listName(data, legion) : tr('The Allied') })}
            >
              {open.map((def) => (
                <Row
                  key={def.id}
                  list={legion}
                  title={tg(def.name)}
                  caption={def.followsLords ? aboutOf(def) : aboutLinked(def)}
                  onPress={() => add(def, { linkedTo: key })}
                />
              ))}
            </Labelled>
          )
        })}
      </Rows>
      <AccentButton variant="outline" title={tr('Cancel')} onPress={onClose} />
    </>
  )
}

const Rows = ({ children }: { children: ReactNode }) => (
  <ScrollView style={styles.scroll} contentContainerStyle={choiceListStyle}>
    {children}
  </ScrollView>
)

interface RowProps {
  title: string
  caption?: string
  /** Id of an army list, whose colour marks the row. */
  list?: string
  dim?: boolean
  onPress: () => void
}

function Row({ title, caption, list, dim, onPress }: RowProps) {
  const { accent } = useHH3Theme(list)
  return (
    <ChoiceRow dim={dim} onPress={onPress}>
      {list !== undefined && <View style={[styles.tick, { backgroundColor: accent }]} />}
      <View style={styles.texts}>
        <Text variant="subheading">{title}</Text>
        {caption !== undefined && (
          <Text variant="caption" tone="muted">
            {caption}
          </Text>
        )}
      </View>
      <Icon name="chevron-right" size={14} color={Palette.textMuted} />
    </ChoiceRow>
  )
}

const forMissions = ({ missions }: HH3DetachmentDef): string[] =>
  missions ? [tr('{missions} missions only', { missions })] : []

const aboutLinked = (def: HH3DetachmentDef): string =>
  [tr('Linked auxiliary · fields the ally’s units, inside the 50% pool'), ...forMissions(def)].join(' · ')

function aboutOf(def: HH3DetachmentDef): string {
  if (def.kind === 'allied') return tr('Allied · another legion, up to half the points')
  if (def.kind === 'lord-of-war') {
    return def.lowPool === false
      ? tr('Lord of War · this list fields them freely')
      : tr('Lord of War · shares the 25% Warlord pool')
  }
  return [def.kind === 'apex' ? tr('Apex') : tr('Auxiliary'), slotsInWords(def), ...forMissions(def)]
    .filter(Boolean)
    .join(' · ')
}

const styles = themedSheet(() => ({
  scroll: { flexShrink: 1, flexGrow: 0 },
  tick: { width: 4, alignSelf: 'stretch', borderRadius: 2 },
  texts: { flex: 1, minWidth: 0, gap: Spacing.half },
}))
