/*
 * A form for founding a club, kept as a draft while it is filled in. Each field patches the draft,
 * and the create button is enabled once the name is long enough and the handle is well formed.
 * Creating sends the whole draft. Success and Cancel both forget it before they report to the
 * parent, whereas an error leaves it in place to be corrected.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { DraftNotice } from '@/account/DraftNotice'
import { useDraft } from '@/account/useDraft'
import { isValidHandle, normalizeHandle } from '@/community/handles'
import { CLUB_KIND_LABEL } from '@/community/labels'
import type { ClubKind, Venue } from '@/community/records'
import { CLUB_NAME_MAX, createClub, type NewClub } from '@/community/service/clubs'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { FormPanel } from '@/ui/FormPanel'
import { Labelled } from '@/ui/Labelled'
import { Notice } from '@/ui/Notice'
import { rowStyles } from '@/ui/rowStyles'
import { TextField } from '@/ui/TextField'
import { DescriptionField, JoinPolicyField } from './ClubFields'

interface NewClubPanelProps {
  userId: string
  /** Whether the service supports invitations. */
  invitesPlayers: boolean
  /** The venues found by the search; one of them can be the club's home. */
  venues: readonly Venue[]
  /**
   * Receives the handle from the service's answer, not the one in the form, so the parent works
   * with the handle as it was stored.
   */
  onDone: (handle: string) => void
  onCancel: () => void
}

/**
 * Compared with the trimmed length, so spaces don't help: " A " counts as one character and is too
 * short.
 */
const SHORTEST_NAME = 2
const MOST_VENUES = 8
/**
 * Object.keys is typed as string[], hence the cast. The chips appear in the order of the label
 * table, and a kind added there shows up here as well.
 */
const KINDS = Object.keys(CLUB_KIND_LABEL) as ClubKind[]
/**
 * The starting form. It has no home venue, which is optional, and joining needs approval unless
 * the user picks something else.
 */
const UNNAMED: NewClub = { name: '', handle: '', kind: 'club', joinPolicy: 'approval', description: '' }

export function NewClubPanel({ userId, invitesPlayers, venues, onDone, onCancel }: NewClubPanelProps) {
  // This key has no id, as the club doesn't exist yet. The edit sheet adds the club's id to its
  // key, so the two drafts don't mix.
  const draft = useDraft('club', UNNAMED)
  const { form, change, forget } = draft
  const { name, handle, kind, joinPolicy, homeVenueId, description = '' } = form
  const [busy, setBusy] = useState(false)
  const [problem, setProblem] = useState<string>()
  // Filters before cutting the list, so that private venues don't use up places. Of ten venues
  // with three private ones in front, seven are offered; cutting to eight first would leave five.
  const homes = venues.filter(({ visibility }) => visibility === 'public').slice(0, MOST_VENUES)

  // Sends the form as it was at the press. The busy flag disables the create button until the
  // answer is there, so a second press can't create the club twice.
  const create = async () => {
    setBusy(true)
    setProblem(undefined)
    const { data, error } = await createClub(userId, form)
    setBusy(false)
    // Returns before the draft is forgotten. If the service refuses the handle, for instance, the
    // name and description needn't be typed again.
    if (error !== null) return setProblem(error)
    forget()
    onDone(data.handle)
  }
  // Cancelling discards the draft, so the next new club starts from the empty form.
  const cancel = () => {
    forget()
    onCancel()
  }
  return (
    <FormPanel accent title={tr('New Club')}>
      <DraftNotice of={draft} />
      <TextField
        // Focus the field to scroll the form into view, since it opens below the button.
        autoFocus
        accessibilityLabel={tr('Name')}
        placeholder={tr('Name, e.g. Dice Dojo Wargamers')}
        maxLength={CLUB_NAME_MAX}
        value={name}
        onChangeText={(text) => change({ name: text })}
      />
      <TextField
        accessibilityLabel={tr('Handle')}
        placeholder={tr('Handle, e.g. dice_dojo')}
        autoCapitalize="none"
        autoCorrect={false}
        maxLength={24}
        value={handle}
        onChangeText={(text) => change({ handle: normalizeHandle(text) })}
      />
      <Notice
        tone="warning"
        text={
          handle && !isValidHandle(handle)
            ? tr('A handle is 3 to 24 letters, digits or underscores.')
            : undefined
        }
      />
      <View accessibilityRole="radiogroup" style={rowStyles.pills}>
        {KINDS.map((each) => (
          <Chip
            key={each}
            small
            role="radio"
            label={tr(CLUB_KIND_LABEL[each]).toUpperCase()}
            on={each === kind}
            onPress={() => change({ kind: each })}
          />
        ))}
      </View>
      <JoinPolicyField
        value={joinPolicy}
        onChange={(policy) => change({ joinPolicy: policy })}
        invitesPlayers={invitesPlayers}
      />
      {homes.length > 0 && (
        <Labelled tone="muted" label={tr('HOME VENUE (OPTIONAL)')}>
          <View style={rowStyles.pills}>
            {homes.map((venue) => (
              <Chip
                key={venue.id}
                small
                label={venue.name.toUpperCase()}
                on={venue.id === homeVenueId}
                onPress={() => change({ homeVenueId: venue.id === homeVenueId ? undefined : venue.id })}
              />
            ))}
          </View>
        </Labelled>
      )}
      <DescriptionField value={description} onChange={(text) => change({ description: text })} />
      <Notice variant="bodySm" tone="warning" text={problem} />
      <View style={rowStyles.buttons}>
        <AccentButton variant="ghost" title={tr('Cancel')} onPress={cancel} style={rowStyles.half} />
        <AccentButton
          title={busy ? tr('Creating…') : tr('Create the Club')}
          disabled={busy || name.trim().length < SHORTEST_NAME || !isValidHandle(handle)}
          onPress={() => void create()}
          style={rowStyles.half}
        />
      </View>
    </FormPanel>
  )
}
