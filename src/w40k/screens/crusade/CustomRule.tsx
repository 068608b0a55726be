/*
 * Form fields for an honour or scar that the player writes, shared by two hosts that differ in
 * where the text is kept. The fields hold no state: each edit hands back a full copy of the value
 * with one property replaced. For a new rule that copy goes to a draft owned by the caller, while
 * the sheet for an existing rule keeps it in local state and passes it on only when Save is
 * pressed.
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
export type CustomRule = Pick<BattleScar, 'name' | 'text' | 'effect'>
/**
 * Text and effect stay undefined until the player edits them; the fields show an empty text and an
 * empty effect in their place.
 */
export const EMPTY_CUSTOM_RULE: CustomRule = { name: '' }

interface CustomRuleFieldsProps {
  value: CustomRule
  onChange: (value: CustomRule) => void
  /** Accessibility labels. */
  nameLabel: string
  ruleLabel: string
  card: Pick<UnitCard, 'stats' | 'edition'>
}

export const CustomRuleFields = ({ value, onChange, nameLabel, ruleLabel, card }: CustomRuleFieldsProps) => (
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

/**
 * The value and its handler are left out because the draft supplies both.
 */
interface NewCustomRuleProps extends Omit<CustomRuleFieldsProps, 'value' | 'onChange'> {
  draft: Draft<CustomRule>
}

/** Keeps a draft, because players often copy the text from a book that is open on the same phone. */
export const NewCustomRule = ({ draft, ...fields }: NewCustomRuleProps) => (
  <>
    <DraftNotice of={draft} />
    <CustomRuleFields {...fields} value={draft.form} onChange={draft.change} />
  </>
)

interface EditCustomRuleSheetProps extends Omit<CustomRuleFieldsProps, 'value' | 'onChange'> {
  written: CustomRule
  eyebrow: string
  icon?: IconName
  title: string
  onSave: (value: CustomRule) => void
  onClose: () => void
}

/** Edits an honour or scar that the unit already has. */
export function EditCustomRuleSheet({
  written,
  eyebrow,
  icon,
  title,
  onSave,
  onClose,
  ...fields
}: EditCustomRuleSheetProps) {
  // Seeds the state once, so a later change of `written` doesn't reach the fields of an open
  // sheet. onClose hands back none of the edits.
  const [value, setValue] = useState(written)
  // A name of only spaces keeps Save disabled. Trimming is only for this test; the value is passed
  // on as typed.
  return (
    <CrusadeSheet
      visible
      onClose={onClose}
      eyebrow={eyebrow}
      icon={icon}
      title={title}
      primary={{ title: tr('Save'), disabled: !value.name.trim(), onPress: () => onSave(value) }}
    >
      <CustomRuleFields {...fields} value={value} onChange={setValue} />
    </CrusadeSheet>
  )
}
