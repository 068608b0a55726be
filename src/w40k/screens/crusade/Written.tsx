/*
 * Lets the player write the name, text and effect of an honour or scar, or change them later. The
 * fields hold no state and hand a whole new value to their owner at each edit. For a new entry
 * that owner is a draft, while the edit sheet uses a local copy that leaves it only through Save.
 */
import { useState } from 'react'
import { DraftNotice } from '@/account/DraftNotice'
import type { Draft } from '@/account/useDraft'
import { tr } from '@/i18n/tr'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Field } from '@/ui/Field'
import type { IconName } from '@/ui/icons'
import type { BattleScar } from '@/w40k/lists/crusade/records'
import type { UnitCard } from '@/w40k/lists/crusade/unitCard'
import { EffectEditor } from './EffectEditor'

/** An honour or a scar in the player's own words. */
export type Written = Pick<BattleScar, 'name' | 'text' | 'effect'>
/**
 * The empty name marks it as unfinished, because an entry can be saved only with a name that isn't
 * blank.
 */
export const UNWRITTEN: Written = { name: '' }

interface WrittenFieldsProps {
  value: Written
  onChange: (value: Written) => void
  /** Accessibility labels. */
  nameLabel: string
  ruleLabel: string
  card: Pick<UnitCard, 'stats' | 'edition'>
}

/**
 * Each edit spreads the `value` of the last render, so the owner must pass the new value back or
 * the next edit loses it. A missing text or effect is shown as empty but isn't added until it is
 * edited.
 */
export const WrittenFields = ({ value, onChange, nameLabel, ruleLabel, card }: WrittenFieldsProps) => (
  <>
    <Field
      label={nameLabel}
      placeholder={tr('Name')}
      value={value.name}
      onChangeText={(name) => onChange({ ...value, name })}
    />
    <Field
      multiline
      label={ruleLabel}
      placeholder={tr('What it does')}
      value={value.text ?? ''}
      onChangeText={(text) => onChange({ ...value, text })}
    />
    <EffectEditor
      value={value.effect ?? {}}
      onChange={(effect) => onChange({ ...value, effect })}
      base={card.stats}
      edition={card.edition}
    />
  </>
)

interface NewWrittenProps extends Omit<WrittenFieldsProps, 'value' | 'onChange'> {
  draft: Draft<Written>
}

/** Keeps a draft, because players often copy the text from a book that is open on the same phone. */
export const NewWritten = ({ draft, ...fields }: NewWrittenProps) => (
  <>
    <DraftNotice of={draft} />
    <WrittenFields {...fields} value={draft.form} onChange={draft.change} />
  </>
)

interface EditSheetProps extends Omit<WrittenFieldsProps, 'value' | 'onChange'> {
  written: Written
  eyebrow: string
  icon?: IconName
  title: string
  onSave: (value: Written) => void
  onClose: () => void
}

/** Edits an honour or scar that the unit already has. */
export function EditSheet({ written, eyebrow, icon, title, onSave, onClose, ...fields }: EditSheetProps) {
  // A copy from when the sheet opened: closing without Save drops the edits, and later changes to
  // `written` aren't taken over.
  const [value, setValue] = useState(written)
  return (
    <CrusadeSheet
      visible
      onClose={onClose}
      eyebrow={eyebrow}
      icon={icon}
      title={title}
      primary={{ title: tr('Save'), disabled: !value.name.trim(), onPress: () => onSave(value) }}
    >
      <WrittenFields {...fields} value={value} onChange={setValue} />
    </CrusadeSheet>
  )
}
