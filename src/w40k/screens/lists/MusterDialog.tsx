/*
 * Shows what a new list will be and asks the player to confirm it. The dialog keeps no state:
 * title, size and box are worked out by the caller, and each choice goes back through a callback,
 * after which new props bring the updated preview. The box picker and the contents of the box
 * appear only if a box is passed.
 */
import { ScrollView, View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Dialog } from '@/ui/Dialog'
import { DialogButtons } from '@/ui/DialogButtons'
import { FactionBanner } from '@/ui/FactionBanner'
import { useFactionArt } from '@/ui/factionArt'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { type CombatPatrol, patrolUnits } from '@/w40k/lists/formats/patrols'
import { PatrolBoxPicker } from '../shared/PatrolBoxPicker'

interface MusterDialogProps {
  visible: boolean
  factionId: string
  factionName: string
  /** Name of the new list. */
  title: string
  /**
   * A finished line of text for the banner, not a number of points.
   */
  size: string
  /** The boxed forces to choose from, and the chosen one. */
  boxes: CombatPatrol[]
  /**
   * Undefined for a list that isn't made from a boxed force. `boxes` is then not shown either.
   */
  box?: CombatPatrol
  /**
   * Gets the id of the box picked. The caller has to pass the matching `box` back, or the picker
   * and the contents stay as they were.
   */
  onBox: (id: string) => void
  onCreate: () => void
  onClose: () => void
}

/** Previews a new list before it is created. */
export function MusterDialog(props: MusterDialogProps) {
  const { visible, factionId, factionName, title, size, boxes, box, onBox, onCreate, onClose } = props
  // The theme only supplies the accent colour of the picker. The banner's art is looked up by
  // `factionId`, so the two agree only if the caller has set the theme to the same faction.
  const { faction } = useFactionTheme()
  const { image } = useFactionArt(factionId)
  return (
    <Dialog visible={visible} onClose={onClose} testID="muster">
      <SheetHeader eyebrow={tr('NEW LIST')} title={tr('Muster This Army?')} />
      <ScrollView style={styles.scroll} contentContainerStyle={styles.muster}>
        <FactionBanner
          overline={tg(factionName)}
          title={title}
          subtitle={size}
          image={image}
          showBack={false}
          compact={false}
        />
        {box && (
          <>
            <PatrolBoxPicker boxes={boxes} value={box.id} onChange={onBox} accent={faction.accent} />
            <BoxContents box={box} />
          </>
        )}
      </ScrollView>
      <DialogButtons title={tr('Create List')} onPress={onCreate} onCancel={onClose} />
    </Dialog>
  )
}

/** One row for each unit in the box. */
function BoxContents({ box }: { box: CombatPatrol }) {
  // The entries of a box hold only unit ids, so names are looked up here, with the id itself shown
  // if there is none. An entry with `count` 2 and `models` 5 gives two rows of "5 models", not one
  // of 10, and the copy number in the key (`#0`, `#1`) keeps those rows apart.
  const names = new Map(patrolUnits(box).map(({ id, name }) => [id, name]))
  return (
    <View>
      <Text variant="label" tone="secondary" style={styles.contentsHead}>
        {tr('In The Box')}
      </Text>
      {box.box.flatMap(({ unitId, count, models }) =>
        Array.from({ length: count }, (_, copy) => (
          <View key={`${unitId}#${copy}`} style={styles.unit}>
            <Text variant="bodySm" style={styles.unitName}>
              {tg(names.get(unitId) ?? unitId)}
            </Text>
            <Text variant="caption" tone="muted">
              {trn(models, '{n} model', '{n} models')}
            </Text>
          </View>
        )),
      )}
    </View>
  )
}

/**
 * The negative margin of `scroll` and the equal padding of `muster` cancel out, so the content
 * stays in line with the rest of the dialog. Change both together.
 */
const styles = themedSheet(() => ({
  // Leaves room for the banner's glow, which the scroll view would clip at its edges.
  scroll: { flexShrink: 1, flexGrow: 0, margin: -Spacing.three },
  muster: { gap: Spacing.three, padding: Spacing.three },
  contentsHead: { marginBottom: Spacing.one },
  unit: {
    flexDirection: 'row',
    alignItems: 'baseline',
    justifyContent: 'space-between',
    gap: Spacing.two,
    paddingVertical: Spacing.one + 2,
    borderBottomWidth: 1,
    borderColor: Palette.line,
  },
  unitName: { flex: 1, minWidth: 0 },
}))
