/*
 * A form for founding a club: name, handle, kind, who gets in, an optional home venue and a
 * description. The fields live in local state until the player submits them, and the button stays
 * disabled while the name is too short, the handle isn't valid or a request is running. The
 * service's answer either goes to the parent as the new club's handle or appears as a problem
 * above the buttons, with the fields left as they were.
 */
import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { isValidHandle, normalizeHandle } from '@/community/handles'
import { CLUB_KIND_LABEL, JOIN_POLICY_LABEL } from '@/community/labels'
import type { ClubKind, JoinPolicy, Venue } from '@/community/records'
import { CLUB_NAME_MAX, createClub } from '@/community/service/clubs'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { FormPanel } from '../../shared/FormPanel'

interface NewClubPanelProps {
  userId: string
  /** Whether the service knows invitations. */
  invitesPlayers: boolean
  /** Those that the search has found, of which one can be the club's home. */
  venues: readonly Venue[]
  /**
   * Receives the handle from the service's answer, not the one in the text field.
   */
  onDone: (handle: string) => void
  onCancel: () => void
}

/**
 * Measured after trimming, so ' A ' counts as 1 character and keeps the button disabled.
 */
const SHORTEST_NAME = 2
const MOST_VENUES = 8
/**
 * The chips follow the order of the label table, and a kind added there gets a chip without a
 * change here. The cast is needed because Object.keys is typed as returning plain strings.
 */
const KINDS = Object.keys(CLUB_KIND_LABEL) as ClubKind[]
const POLICIES = Object.keys(JOIN_POLICY_LABEL) as JoinPolicy[]

export function NewClubPanel({ userId, invitesPlayers, venues, onDone, onCancel }: NewClubPanelProps) {
  const [name, setName] = useState('')
  // Holds the normalised handle: the text is normalised on every change, so the player sees at
  // once what will be sent. Normalising doesn't make it valid, which the button checks separately.
  const [handle, setHandle] = useState('')
  const [kind, setKind] = useState<ClubKind>('club')
  // The starting policy is not 'invite', the one that is hidden if the service doesn't know
  // invitations, so the form doesn't begin with a hidden choice.
  const [joinPolicy, setJoinPolicy] = useState<JoinPolicy>('approval')
  // Undefined means no home venue. Tapping the chosen venue again returns to that, which the kind
  // and policy chips don't allow.
  const [homeVenueId, setHomeVenueId] = useState<string>()
  const [description, setDescription] = useState('')
  const [busy, setBusy] = useState(false)
  const [problem, setProblem] = useState<string>()
  // Filters before cutting, so venues that aren't public don't use up places. Of 10 venues with 3
  // not public, 7 are offered; of 12 public ones, the first 8. If none remain, the whole section
  // is left out.
  const homes = venues.filter(({ visibility }) => visibility === 'public').slice(0, MOST_VENUES)

  // Sends the fields as they stand; the name is trimmed just for the check of its length. The old
  // problem is cleared first so that it doesn't stay on screen during a new attempt.
  const create = async () => {
    setBusy(true)
    setProblem(undefined)
    const club = { name, handle, kind, joinPolicy, description, homeVenueId }
    const { data, error } = await createClub(userId, club)
    // Reset before the outcome is handled, so that after a failure the button works again and the
    // player can correct the fields and retry.
    setBusy(false)
    if (error === null) onDone(data.handle)
    else setProblem(error)
  }
  // Cancel stays enabled during a request. It calls onCancel and doesn't stop a club that is
  // already being created.
  return (
    <FormPanel accent title={tr('New Club')}>
      <TextField
        // Brings the form into view, which opens below the button.
        autoFocus
        accessibilityLabel={tr('Name')}
        placeholder={tr('Name, e.g. Dice Dojo Wargamers')}
        maxLength={CLUB_NAME_MAX}
        value={name}
        onChangeText={setName}
      />
      <TextField
        accessibilityLabel={tr('Handle')}
        placeholder={tr('Handle, e.g. dice_dojo')}
        autoCapitalize="none"
        autoCorrect={false}
        maxLength={24}
        value={handle}
        onChangeText={(text) => setHandle(normalizeHandle(text))}
      />
      <Radios>
        {KINDS.map((each) => (
          <Chip
            key={each}
            small
            role="radio"
            label={tr(CLUB_KIND_LABEL[each]).toUpperCase()}
            on={each === kind}
            onPress={() => setKind(each)}
          />
        ))}
      </Radios>
      <Labelled tone="muted" label={tr('WHO GETS IN')}>
        <Radios>
          {POLICIES.filter((each) => invitesPlayers || each !== 'invite').map((each) => (
            <Chip
              key={each}
              small
              role="radio"
              label={tr(JOIN_POLICY_LABEL[each]).toUpperCase()}
              on={each === joinPolicy}
              onPress={() => setJoinPolicy(each)}
            />
          ))}
        </Radios>
      </Labelled>
      {homes.length > 0 && (
        <Labelled tone="muted" label={tr('HOME VENUE (OPTIONAL)')}>
          <View style={rowStyles.pills}>
            {homes.map((venue) => (
              <Chip
                key={venue.id}
                small
                label={venue.name.toUpperCase()}
                on={venue.id === homeVenueId}
                onPress={() => setHomeVenueId(venue.id === homeVenueId ? undefined : venue.id)}
              />
            ))}
          </View>
        </Labelled>
      )}
      <TextField
        multiline
        accessibilityLabel={tr('Description')}
        placeholder={tr('What the club is, when it meets, who is welcome (optional)')}
        maxLength={1000}
        textAlignVertical="top"
        value={description}
        onChangeText={setDescription}
        style={{ minHeight: 90 }}
      />
      {problem && (
        <Text variant="bodySm" tone="warning" accessibilityLiveRegion="polite">
          {problem}
        </Text>
      )}
      <View style={rowStyles.row}>
        <AccentButton variant="ghost" title={tr('Cancel')} onPress={onCancel} style={rowStyles.half} />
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

/**
 * Groups chips of which exactly one is on, so that they are announced as one set of radio buttons.
 * The venues use a plain view instead, since none of them need be chosen.
 */
const Radios = ({ children }: { children: ReactNode }) => (
  <View accessibilityRole="radiogroup" style={rowStyles.pills}>
    {children}
  </View>
)
