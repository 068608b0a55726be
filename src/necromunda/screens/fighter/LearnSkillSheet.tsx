/*
 * Lets the player pick a listed skill or type one, then reports it together with the reason for
 * which the sheet was opened. The reason travels through the sheet's controller, so a caller such
 * as the experience panel can link the skill to an advance without keeping state of its own.
 * Nothing is stored here: the caller's `onLearn` makes the change.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Field } from '@/ui/Field'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import { type SheetController, SheetHost } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { useHasBeenShown } from '@/ui/useHasBeenShown'
import { NECRO_SKILLS, SKILL_SETS, skillForTypedName } from '../../data/skills'
import { NAME_MAX } from '../../lists/gang'

interface LearnSkillSheetProps<T> {
  /** Opens the sheet for a `reason`, such as an advance, which `onLearn` receives. */
  of: SheetController<T>
  /**
   * Matched against the ids of the listed skills to tick those that the fighter has.
   */
  skills: readonly string[]
  onLearn: (skill: string, reason: T) => void
}

/** The sheet from which a fighter learns a skill. */
export const LearnSkillSheet = <T,>({ of, skills, onLearn }: LearnSkillSheetProps<T>) => (
  <SheetHost of={of}>
    {(reason, isOpen) => (
      <SkillSheet
        visible={isOpen}
        has={skills}
        onClose={of.close}
        onPick={(id) => {
          // Closes the sheet first, so `onLearn` is free to open something else. `reason` is the
          // value from the opening, passed on unchanged.
          of.close()
          onLearn(id, reason)
        }}
      />
    )}
  </SheetHost>
)

interface SkillSheetProps {
  visible: boolean
  /** The skills that the fighter has. */
  has: readonly string[]
  onClose: () => void
  /**
   * Receives the id of a listed skill, or what `skillForTypedName` makes of a typed name.
   */
  onPick: (skill: string) => void
}

/**
 * Skills of the `inherent` set aren't offered for learning. The filter runs once, when the module
 * loads.
 */
const LEARNT_SETS = SKILL_SETS.filter(({ id }) => id !== 'inherent')
/** Number of skill sets in the first render: enough to fill the sheet. */
const FIRST_SETS = 3

/** All skills that the fighter can learn, and a field for a custom one. */
function SkillSheet({ visible, has, onClose, onPick }: SkillSheetProps) {
  const [own, setOwn] = useState('')
  // A name of spaces alone becomes empty here, which disables the Add button.
  const name = own.trim()
  // False at first, so the sheet opens with three sets and has less to render. Once it is true,
  // the end of the slice is undefined, which means the whole list.
  const complete = useHasBeenShown()
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('NECROMUNDA')}
      icon="spark"
      title={tr('Add a Skill')}
    >
      <View style={rowStyles.roomy}>
        {LEARNT_SETS.slice(0, complete ? undefined : FIRST_SETS).map((set) => (
          <Labelled key={set.id} tone="muted" label={tr(set.name)}>
            {NECRO_SKILLS.filter((skill) => skill.set === set.id).map((skill) => (
              <ChoiceRow key={skill.id} selected={has.includes(skill.id)} onPress={() => onPick(skill.id)}>
                <View style={rowStyles.name}>
                  <Text variant="subheading">{skill.name}</Text>
                  <Text variant="caption" tone="muted">
                    {tr(skill.summary)}
                  </Text>
                </View>
                <ChoiceCheck on={has.includes(skill.id)} />
              </ChoiceRow>
            ))}
          </Labelled>
        ))}
        <Labelled tone="muted" label={tr('A Skill of Your Own')}>
          <View style={rowStyles.row}>
            <View style={rowStyles.name}>
              <Field
                label={tr('Skill name')}
                placeholder={tr('A gang skill, a house rule')}
                value={own}
                onChangeText={(text) => setOwn(cutText(text, NAME_MAX))}
              />
            </View>
            <AccentButton
              size="sm"
              variant="outline"
              title={tr('Add')}
              disabled={!name}
              onPress={() => {
                // Leaves the field empty for the next opening. The order does no harm, since
                // `name` was fixed by this render and still holds the typed text.
                setOwn('')
                onPick(skillForTypedName(name))
              }}
            />
          </View>
        </Labelled>
      </View>
    </CrusadeSheet>
  )
}
