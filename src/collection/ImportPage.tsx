/*
 * Turns pasted rows or a picked .csv file into counts on the player's shelves, in two steps: first
 * read and show, then import. The parent owns the sheet's text, and both typing and picking hand
 * it a new one through `change`, which also clears the result of the previous import. A deferred
 * copy of that text is parsed into a reading, which the lower panel sums up together with the
 * lines that did not match. Nothing on this page edits the collection until the button in that
 * panel is pressed.
 */
import { useRouter } from 'expo-router'
import { useDeferredValue, useMemo, useState } from 'react'
import { View } from 'react-native'
import { tr, trk, trn } from '@/i18n/tr'
import { type PickedFile, pickFile, readPickedBytes } from '@/platform/pickedFile'
import { FontFamily, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { PasteField } from '@/ui/PasteField'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useEditCollection } from './CollectionProvider'
import { type CollectionEdition, HH3 } from './records'
import { decodeFileText } from './spreadsheet/cells'
import { applyCsvRows } from './spreadsheet/importing'
import { type CsvNameLookup, type CsvReading, readCollectionCsv, summarizeCsv } from './spreadsheet/reading'

/**
 * 2 MiB, that is 2 × 1024 × 1024 bytes. A file of exactly this size still passes, since both
 * checks use `>`.
 */
const MAX_BYTES = 2_097_152
/**
 * Several types, because the same .csv is reported differently from one platform to another, for
 * instance as an Excel type where Excel is installed. Real workbooks can therefore be picked too,
 * and `sheetIn` has to refuse them.
 */
const FILE_TYPES = [
  'text/csv',
  'text/comma-separated-values',
  'text/plain',
  'application/vnd.ms-excel',
  'application/csv',
]
/**
 * With 23 problems, 20 lines are listed, followed by "and 3 more".
 */
const PROBLEMS_LISTED = 20

const TOO_LARGE = trk('That file is too large to be a collection sheet.')
const UNREADABLE = trk('That file could not be read.')

/** The text of a picked file. Throws the message to show if something is wrong with it. */
async function sheetIn(file: PickedFile): Promise<string> {
  // An unknown size counts as 0 and passes here. Checking before the read keeps a huge file out of
  // memory if its size is known.
  if ((file.size ?? 0) > MAX_BYTES) throw tr(TOO_LARGE)
  // Any failure to read becomes a translated string, the one kind of error that `pick` shows as it
  // is.
  const bytes = await readPickedBytes(file).catch(() => {
    throw tr(UNREADABLE)
  })
  // Check the size again, since some file pickers don't tell it beforehand.
  if (bytes.length > MAX_BYTES) throw tr(TOO_LARGE)
  const text = decodeFileText(bytes)
  // Refuse workbooks, which have a NUL near their start. Further on, a NUL may have been pasted into a shelf's name.
  if (text.slice(0, 20).includes('\0')) throw tr(UNREADABLE)
  return text
}

export interface ImportPageProps {
  /**
   * One lookup per game, since a row may name a game other than `edition`.
   */
  names: Readonly<Record<CollectionEdition, CsvNameLookup>>
  /** The game that rows belong to if they don't name one. */
  edition: CollectionEdition
  sheet: string
  onSheet: (sheet: string) => void
}

/** Imports a spreadsheet into the collection, after showing what was read. */
export function ImportPage({ names, edition, sheet, onSheet }: ImportPageProps) {
  // Translated text that is ready to show, or empty if there is nothing to report.
  const [problem, setProblem] = useState('')
  // Undefined until the rows are imported. A number replaces the import button with the message of
  // success and the way back.
  const [imported, setImported] = useState<number>()
  // Deferred, so that typing isn't slowed down by reading the sheet.
  const settled = useDeferredValue(sheet)
  // Blank text gives no reading, which hides the whole result panel. The lookups and the edition
  // are dependencies because they too decide what a row matches.
  const reading = useMemo(
    () => (settled.trim() ? readCollectionCsv(settled, names, edition) : undefined),
    [settled, names, edition],
  )
  // Brings the import button back, as the number of imported rows belonged to the former text.
  const change = (text: string) => {
    setImported(undefined)
    onSheet(text)
  }
  // Clears the former message before asking, so that an old problem doesn't stay beside a new
  // file. If no file comes back, the sheet and the result of the last import are left as they
  // were.
  const pick = async () => {
    setProblem('')
    try {
      const file = await pickFile(FILE_TYPES, ['.csv'])
      if (file) change(await sheetIn(file))
    } catch (error) {
      // Strings come from `sheetIn` and can be shown directly. Anything else, such as an Error
      // from the picker, gets the general message.
      setProblem(typeof error === 'string' ? error : tr(UNREADABLE))
    }
  }
  return (
    <Screen>
      <ScreenHeader overline={tr('Collection')} title={tr('Import Sheet')} />
      <Panel title={tr('From A Spreadsheet')}>
        <View style={styles.column}>
          <Text variant="bodySm" tone="secondary">
            {tr(
              'Paste the rows, or pick a .csv file. Columns: faction, unit, owned, and optionally built, painted and wishlist. Export Sheet on the Collection screen writes exactly this shape.',
            )}
          </Text>
          <PasteField
            accessibilityLabel={tr('Spreadsheet rows')}
            placeholder={tr(
              'faction,unit,owned,built,painted,wishlist\nOrks,Boyz,20,10,5,\nOrks,Warboss,1,,1,',
            )}
            value={sheet}
            onChangeText={change}
            style={styles.sheet}
          />
          <AccentButton fullWidth variant="outline" title={tr('Pick A File')} onPress={() => void pick()} />
          {problem !== '' && <Text tone="danger">{problem}</Text>}
        </View>
      </Panel>
      {reading && <Found reading={reading} edition={edition} imported={imported} onImported={setImported} />}
    </Screen>
  )
}

interface FoundProps {
  reading: CsvReading
  /**
   * Decides which game's collection page the button after the import leads to.
   */
  edition: CollectionEdition
  /** Number of rows that have just been imported. */
  imported: number | undefined
  onImported: (rows: number) => void
}

function Found({ reading, edition, imported, onImported }: FoundProps) {
  const router = useRouter()
  const edit = useEditCollection()
  const { rows, problems } = reading
  const { units, models, wished } = summarizeCsv(reading)
  // The rows are applied to the collection that `edit` passes in, not to one captured while
  // rendering. The number reported is `rows.length`, the same as on the import button, whereas the
  // summary above it shows `units`.
  const take = () => {
    edit((now, at) => applyCsvRows(now, rows, at))
    onImported(rows.length)
  }
  return (
    <Panel accent title={tr('What Was Read')}>
      <View style={styles.column}>
        <Text>
          {trn(
            units,
            '{n} row matched a datasheet · {models} owned{v}{v2}',
            '{n} rows matched a datasheet · {models} owned{v}{v2}',
            {
              models,
              v: wished ? tr(' · {wished} on the wishlist', { wished }) : '',
              v2: problems.length ? tr(' · {problems} not matched', { problems: problems.length }) : '',
            },
          )}
        </Text>
        {problems.length > 0 && (
          <View>
            {problems.slice(0, PROBLEMS_LISTED).map(({ line, faction, unit, reason }, at) => (
              <Text key={at} variant="caption" tone="warning">
                {tr('Line {line}: {v} · {reason}', {
                  line,
                  v: [faction, unit].filter(Boolean).join(' / ') || tr('(blank)'),
                  reason,
                })}
              </Text>
            ))}
            {problems.length > PROBLEMS_LISTED && (
              <Text variant="caption" tone="warning">
                {trn(problems.length - PROBLEMS_LISTED, 'and {n} more', 'and {n} more')}
              </Text>
            )}
          </View>
        )}
        {imported === undefined ? (
          <AccentButton
            fullWidth
            disabled={!rows.length}
            title={
              rows.length ? trn(rows.length, 'Import {n} Row', 'Import {n} Rows') : tr('Nothing To Import')
            }
            onPress={take}
          />
        ) : (
          <>
            <Text tone="success">
              {trn(imported, '{n} row is on your shelf.', '{n} rows are on your shelf.')}
            </Text>
            <AccentButton
              fullWidth
              title={tr('Back To Collection')}
              onPress={() => router.dismissTo(edition === HH3 ? '/hh3/collection' : '/collection')}
            />
          </>
        )}
        <Text variant="caption" tone="muted">
          {tr(
            "A row replaces that datasheet's counts on the shelf; rows that did not match leave the shelf alone.",
          )}
        </Text>
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  column: { gap: Spacing.three },
  sheet: { minHeight: 140, fontFamily: FontFamily.mono, fontSize: 13, lineHeight: 19 },
}))
