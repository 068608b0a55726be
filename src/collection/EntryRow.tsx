/*
 * Draws one unit of a shelf as a row that can be opened for its details. The row holds neither the
 * entry nor its open state: the parent decides whether it is open, and changes go through the edit
 * function to the store, from which the row reads its entry again. The fields in the row share one
 * context, and the buttons for removing and moving are wrapped so that typed text is saved before
 * they act.
 */
import { memo, use } from 'react'
import { View } from 'react-native'
import type { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AutoSaveField } from '@/ui/AutoSaveField'
import { confirm } from '@/ui/confirm'
import { useGameText } from '@/ui/gameText'
import { IconButton } from '@/ui/IconButton'
import { Labelled } from '@/ui/Labelled'
import { LinkButton } from '@/ui/LinkButton'
import { StepperLock } from '@/ui/ModelStepper'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { FieldsToSaveContext, useFieldsToSave } from '@/ui/typedText'
import { AlsoAsPanel } from './AlsoAsPanel'
import { useCollection, useEditCollection } from './CollectionProvider'
import { fixedCopySize } from './counting'
import { removeEntry, setLabel } from './edits'
import { type CollectionGameAdapter, nameOf, type ShelfUnit } from './game'
import { HobbyLine, HobbyPanel } from './Hobby'
import { type CollectionEntry, entryFor, LABEL_MAX, shelfFaction } from './records'
import { countingCaption, ShelfCount } from './ShelfCount'

interface EntryRowProps {
  /**
   * Serves to find the current entry in the store, and is shown itself only if the store no longer
   * has one.
   */
  entry: CollectionEntry
  game: CollectionGameAdapter
  open: boolean
  /**
   * Receives the entry, so one function can serve all rows. A new function for each row would make
   * `memo` useless.
   */
  onToggle: (entry: CollectionEntry) => void
  /** Asks which shelf to move to. Missing if the faction has no other shelf. */
  onMove?: (entry: CollectionEntry) => void
}

/** "Battleline · from 80 pts" */
export const unitCaption = (unit: ShelfUnit | undefined, game: typeof tg): string =>
  [
    unit?.role ? game(unit.role) : tr('Unit'),
    unit?.cheapest !== undefined && tr('from {cheapest} pts', { cheapest: unit.cheapest }),
    countingCaption(unit),
  ]
    .filter(Boolean)
    .join(' · ')

/** One unit on a shelf. */
export const EntryRow = memo(function EntryRow({ entry: known, ...props }: EntryRowProps) {
  const { game, open, onToggle, onMove } = props
  useThemeRepaint()
  const tg = useGameText()
  // While the steppers are locked, the row also leaves out the buttons for removing and moving and
  // the field for the name.
  const locked = use(StepperLock)
  const edit = useEditCollection()
  // `fields` goes into the context around the row, and `afterFields` wraps the presses that depend
  // on it. On phones a press needn't take the focus from a field, so without the wrapper a typed
  // number could be missing from a moved entry.
  const { fields, afterFields } = useFieldsToSave()
  // Read the current entry: the list around this row renders deferred, so the entry that it passes may be out of date.
  const entry = useCollection(({ collection }) => entryFor(collection, known)) ?? known
  // An entry's `factionId` names a shelf, which can be a second one of the faction, such as
  // `orks~two`. The game adapter is asked by faction, so the id has to be reduced first.
  const faction = shelfFaction(entry.factionId)
  const accent = game.accent(faction)
  // Can be undefined if the game has no such unit. The name, the caption and the Legends tag all
  // have to cope with that.
  const unit = game.unit(faction, entry.unitId)
  const name = tg(nameOf(entry, unit))
  // Both are optional. A wish that is missing or 0 is filtered out of the caption, and a missing
  // label leaves out its line.
  const { want, label } = entry
  // One element for two places: beside the name while the row is closed, and among the details
  // while it is open. It must never appear in both, or the row would have two fields for the same
  // number.
  const count = <ShelfCount target={entry} entry={entry} unit={unit} label={name} accent={accent} />

  // Only asks; nothing changes until the destructive button is pressed. It is passed through
  // `afterFields`, so the typed text is dealt with before the dialog opens.
  const remove = () =>
    confirm({
      title: tr('Remove {name}?', { name }),
      message: tr('Its models and painting progress come off your shelf.'),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        {
          text: tr('Remove'),
          style: 'destructive',
          // `now` is the collection at the time of the confirmation, not the one from when the
          // dialog opened, so changes made in between aren't lost.
          onPress: () => edit((now, at) => removeEntry(now, entry, at)),
        },
      ],
    })
  return (
    <FieldsToSaveContext value={fields}>
      <View style={[styles.frame, { borderLeftColor: accent }]} testID={`shelved-${entry.unitId}`}>
        <View style={styles.row}>
          <View style={styles.texts}>
            <View style={styles.name}>
              <Text variant="subheading" numberOfLines={2} style={styles.nameText}>
                {name}
              </Text>
              {unit?.isLegends && <Tag small color={Palette.warning} label={tr('Legends')} />}
            </View>
            {label !== undefined && (
              <Text variant="bodySm" color={accent} numberOfLines={open ? 2 : 1}>
                {label}
              </Text>
            )}
            <Text variant="caption" tone="muted" numberOfLines={open ? 3 : 2}>
              {[unitCaption(unit, tg), want && tr('wished ×{want}', { want })].filter(Boolean).join(' · ')}
            </Text>
          </View>
          {!open && count}
          {!locked && (
            <IconButton
              danger
              icon="close"
              label={tr('Remove {name} from the collection', { name })}
              onPress={afterFields(remove)}
            />
          )}
        </View>
        <HobbyLine entry={entry} accent={accent} open={open} onToggle={() => onToggle(entry)} />
        {open && (
          <View style={styles.details}>
            <View style={styles.owned}>
              <Text variant="label" tone="muted">
                {fixedCopySize(unit) ? tr('Owned') : tr('Models owned')}
              </Text>
              {count}
            </View>
            <HobbyPanel entry={entry} accent={accent} />
            {!locked && (
              <>
                <Labelled tone="muted" label={tr('Name')}>
                  <AutoSaveField
                    stored={label}
                    longest={LABEL_MAX}
                    label={tr('Name for {name}', { name })}
                    placeholder={tr('Your name for these models')}
                    onSave={(text) => edit((now, at) => setLabel(now, entry, text, at))}
                  />
                </Labelled>
                <AlsoAsPanel entry={entry} game={game} accent={accent} />
                {onMove && (
                  <LinkButton
                    small
                    label={tr('MOVE TO ANOTHER SHELF')}
                    onPress={afterFields(() => onMove(entry))}
                  />
                )}
              </>
            )}
          </View>
        )}
      </View>
    </FieldsToSaveContext>
  )
})

/**
 * The left border is wider because it carries the accent: the row sets `borderLeftColor` inline,
 * which takes precedence over `borderColor` on that side.
 */
const styles = themedSheet(() => ({
  frame: {
    gap: Spacing.two,
    marginBottom: Spacing.two,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderLeftWidth: 4,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  name: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.two },
  nameText: { flexShrink: 1 },
  details: { gap: Spacing.three, paddingTop: Spacing.one },
  owned: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: Spacing.two },
}))
