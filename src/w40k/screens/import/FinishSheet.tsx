/*
 * Lets the player settle what an imported list left open: which unit joins which, and which Force
 * Disposition was played. The form edits its own copy of the roster; each attachment is written
 * into that copy, which is passed to every block again, so targets, labels and advice follow the
 * latest choice. Nothing reaches the caller until "Create List" is pressed, and that button
 * doesn't wait for the open questions to be answered. Closing the sheet in another way hands
 * nothing over.
 */
import { useState } from 'react'
import { ScrollView, View } from 'react-native'
import { withFields } from '@/basics/fields'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { AttachPicker } from '@/ui/AttachPicker'
import { Chip } from '@/ui/Chip'
import { Dialog } from '@/ui/Dialog'
import { IconButton } from '@/ui/IconButton'
import type { SheetProps } from '@/ui/PickerSheet'
import { SheetEyebrow, SheetRule } from '@/ui/SheetHeader'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { Disposition } from '@/w40k/data/missions'
import { playRulesOf } from '@/w40k/lists/playRules'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { attachAdviceForUnit } from '@/w40k/lists/rules/attachment/attachAdvice'
import {
  attachRoleLabel,
  attachRoleOf,
  isSupportUnit,
  loadoutPreview,
} from '@/w40k/lists/rules/attachment/attachment'
import { eligibleBodyguards } from '@/w40k/lists/rules/attachment/attachTargets'
import { updateUnitTx } from '@/w40k/lists/transactions'
import { attachableUnits, dispositionsToChoose } from './finishing'

interface FinishSheetProps extends SheetProps {
  /** The imported list, which leaves some questions open. */
  imported: Roster
  /**
   * Receives the edited roster, after onClose has been called.
   */
  onFinish: (roster: Roster) => void
}

/** Asks for attachments and the Force Disposition, if the imported text leaves them out. */
export const FinishSheet = ({ visible, ...form }: FinishSheetProps) => (
  <Dialog visible={visible} onClose={form.onClose} testID="finish-import">
    <FinishForm {...form} />
  </Dialog>
)

function FinishForm({ imported, onClose, onFinish }: Omit<FinishSheetProps, 'visible'>) {
  // The prop only sets the initial value. While the form stays mounted, a different imported list
  // would not replace the copy being edited.
  const [roster, setRoster] = useState(imported)
  // Kept outside the roster until the end, so that tapping the chosen chip again simply withdraws
  // the choice and the list's own value stays as it was.
  const [disposition, setDisposition] = useState<Disposition>()
  // Taken from the imported list rather than the edited copy, so the chips don't change while
  // units are being attached.
  const dispositions = dispositionsToChoose(imported)
  // Worked out again from the edited copy on each render. If it is empty, the heading asks for the
  // Force Disposition alone.
  const attachable = attachableUnits(roster)
  // The updater form makes each change build on the latest roster, even if two arrive before the
  // next render. An undefined uid clears the attachment.
  const attach = (unit: RosterUnit, uid: string | undefined) =>
    setRoster((now) => updateUnitTx(now, unit.uid, { attachedToUid: uid }))
  return (
    <>
      <SheetEyebrow
        label={tr('IMPORT')}
        trailing={<IconButton icon="close" label={tr('Close')} onPress={onClose} />}
      />
      <Text variant="heading" accessibilityRole="header">
        {attachable.length ? tr('Finish The Import') : tr('Force Disposition')}
      </Text>
      <SheetRule />
      <ScrollView style={styles.scroll} contentContainerStyle={styles.blocks}>
        {dispositions.length > 0 && (
          <View style={styles.block}>
            <Text variant="caption" tone="secondary">
              {tr(
                'The list didn’t name a Force Disposition, and this detachment offers more than one. Pick the one you played, or set it later on the list.',
              )}
            </Text>
            <View style={styles.chips}>
              {dispositions.map((option) => (
                <Chip
                  key={option}
                  small
                  label={tg(option)}
                  on={option === disposition}
                  onPress={() => setDisposition(option === disposition ? undefined : option)}
                />
              ))}
            </View>
          </View>
        )}
        {attachable.length > 0 && (
          <Text variant="caption" tone="secondary">
            {playRulesOf(roster).supports
              ? tr(
                  'Check who joins whom. Anything the list named is already filled in. A Leader may fight alone; Support units must be attached.',
                )
              : tr(
                  'Check who joins whom. Anything the list named is already filled in. A Leader may fight alone.',
                )}
          </Text>
        )}
        {attachable.map((unit) => (
          <AttachBlock key={unit.uid} roster={roster} unit={unit} onChange={(uid) => attach(unit, uid)} />
        ))}
      </ScrollView>
      <AccentButton
        fullWidth
        title={tr('Create List')}
        onPress={() => {
          onClose()
          // A picked disposition and the reset of dispositionAuto go into the same change. Without
          // a pick, the roster is handed over with both fields untouched.
          onFinish(disposition ? withFields(roster, { disposition, dispositionAuto: undefined }) : roster)
        }}
      />
    </>
  )
}

interface AttachBlockProps {
  roster: Roster
  unit: RosterUnit
  onChange: (uid: string | undefined) => void
}

/**
 * Holds no state of its own: the selection is read from unit.attachedToUid, and a change goes up
 * through onChange and comes back as new props. For a Support unit the picker doesn't allow
 * fighting alone, and the tag keeps the danger colour until the unit is attached.
 */
function AttachBlock({ roster, unit, onChange }: AttachBlockProps) {
  const support = isSupportUnit(roster, unit)
  const role = attachRoleOf(roster, unit)
  // Used only for units that aren't Support; the picker's label for those says that attaching is
  // required.
  const joins = role === 'Joined' ? tr('Join a Unit') : tr('Attach to Unit')
  return (
    <View style={styles.block}>
      <View style={styles.head}>
        <Text variant="subheading" style={styles.name}>
          {tg(unit.name)}
        </Text>
        <Tag
          label={support ? tr('Support · required') : attachRoleLabel(role)}
          color={support && !unit.attachedToUid ? Palette.danger : undefined}
        />
      </View>
      <AttachPicker
        label={support ? tr('Attach to Unit · required') : joins}
        options={eligibleBodyguards(roster, unit).map((target) => ({
          uid: target.uid,
          name: target.name,
          ...loadoutPreview(roster, target),
        }))}
        attachedUid={unit.attachedToUid}
        allowSolo={!support}
        support={support}
        advice={attachAdviceForUnit(roster, unit)}
        onChange={onChange}
      />
    </View>
  )
}

/**
 * The scroll area doesn't grow beyond its content but may shrink, so a long list of units scrolls
 * while the heading and the button keep their place.
 */
const styles = themedSheet(() => ({
  scroll: { flexShrink: 1, flexGrow: 0 },
  blocks: { gap: Spacing.four },
  block: { gap: Spacing.two },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  name: { flex: 1, minWidth: 0 },
}))
