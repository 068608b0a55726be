/*
 * Lets the player paste a shared text and preview the roster in it before adding it. The text is
 * decoded as it changes, which gives either an error below the field or a preview in `Found`.
 * Nothing is stored until the button in the preview is pressed; then the roster is added and its
 * own page takes the place of this one.
 */
import { useRouter } from 'expo-router'
import { useMemo, useRef, useState } from 'react'
import { View } from 'react-native'
import { newId } from '@/basics/ids'
import { joinWithColon, tr, trn } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Field } from '@/ui/Field'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { ktOperative, ktTeam } from '../data/teams'
import type { KTRoster } from '../lists/records'
import { rosters } from '../lists/rosters'
import { decodeRoster } from '../lists/shareCode'

/** Imports a roster that another player has shared. */
export function ImportScreen() {
  const [text, setText] = useState('')
  // Decoding makes new ids and takes the current time, so without the memo a mere rerender would
  // give the previewed roster another id. Blank text gives undefined, which shows neither an error
  // nor a preview.
  const found = useMemo(
    () => (text.trim() ? decodeRoster(text, newId, new Date().toISOString()) : undefined),
    [text],
  )
  return (
    <Screen>
      <ScreenHeader title={tr('Import Roster')} overline={tr('Kill Team')} />
      <Panel accent>
        <View style={styles.column}>
          <Field
            multiline
            label={tr('Shared Roster')}
            placeholder={tr('Paste the roster another player shared')}
            value={text}
            onChangeText={setText}
          />
          {found?.error !== undefined && (
            <Text variant="bodySm" tone="danger">
              {found.error}
            </Text>
          )}
        </View>
      </Panel>
      {found?.error === undefined && found && <Found {...found} />}
    </Screen>
  )
}

/**
 * Shown when decoding gave no error, so `roster` is present. `dropped` may still be above zero,
 * and the rest can be added all the same.
 */
function Found({ roster, dropped }: { roster: KTRoster; dropped: number }) {
  const router = useRouter()
  // A ref changes at once, while state would still have its old value for a second press before
  // the next render.
  const taken = useRef(false)
  const { id, name, ops, equipment } = roster
  const team = ktTeam(roster.teamId)
  const take = () => {
    // Ignore a second press while the next page is opening.
    if (taken.current) return
    taken.current = true
    // The decoded times date from when the text was pasted. They are replaced with the moment of
    // adding, while the id stays the same so that the route below finds the roster.
    const now = new Date().toISOString()
    rosters.add({ ...roster, createdAt: now, updatedAt: now })
    // Replaces this page in the history, so going back doesn't return to a preview that has
    // already been added.
    router.replace({ pathname: '/killteam/roster/[id]', params: { id } })
  }
  return (
    <Panel title={name}>
      <View style={styles.column}>
        <Text variant="label" tone="muted">
          {team?.name ?? ''}
        </Text>
        <View>
          {ops.map((op) => (
            <Text key={op.uid} variant="bodySm">
              {op.name ?? ktOperative(team, op.opId)?.name}
            </Text>
          ))}
        </View>
        {equipment.length > 0 && (
          <Text variant="caption" tone="muted">
            {joinWithColon(tr('Equipment'), equipment.join(', '))}
          </Text>
        )}
        {dropped > 0 && (
          <Text variant="caption" tone="danger">
            {trn(
              dropped,
              '{n} operative is not in this version of the app and was left out.',
              '{n} operatives are not in this version of the app and were left out.',
            )}
          </Text>
        )}
        <AccentButton fullWidth title={tr('Add to My Rosters')} onPress={take} />
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({ column: { gap: Spacing.two } }))
