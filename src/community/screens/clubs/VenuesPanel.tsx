/*
 * Shows the venues of a club and, to those who run it, the means to change that list. Everything
 * is read from the club's context, so the rows and the search need no props for the club or the
 * reader's role. Changes to venues already listed start in `manage`, which builds a dialog of the
 * choices that apply and sends the chosen one through `page.run`. New venues come from the search
 * in `VenueAdder`, which uses `page.act` because it has to react to the outcome.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { mayClaimVenue, runsClub } from '@/community/permissions'
import { venueLine, venueMapUrl } from '@/community/places'
import type { Venue } from '@/community/records'
import type { CommunityResult } from '@/community/service/answers'
import { updateClub } from '@/community/service/clubs'
import { addClubVenue, claimVenue, releaseVenue, removeClubVenue } from '@/community/service/venues'
import { useVenueSearch } from '@/community/VenueFinder'
import { joinWithColon, tr, trc } from '@/i18n/tr'
import { openLink } from '@/platform/openLink'
import { Pressable } from '@/platform/Pressable'
import { themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { type ConfirmButton, confirm } from '@/ui/confirm'
import { FormPanel } from '@/ui/FormPanel'
import { Notice } from '@/ui/Notice'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { useWayToPage } from '@/ui/wayTo'
import { HomeButton } from '../HomeButton'
import { type ClubView, useClub } from './useClub'

/** The venues where the club plays. */
export function VenuesPanel() {
  // `userId` may be undefined, so it is checked beside `belongs` below, which also narrows its
  // type for `HomeButton`.
  const { club, venues, runs, belongs, isHome, userId, page } = useClub()
  return (
    <FormPanel title={tr('Where It Plays')}>
      {!venues.length && (
        <Text variant="bodySm" tone="muted">
          {tr('No venue listed yet.')}
        </Text>
      )}
      {venues.map((venue) => (
        <VenueRow key={venue.id} venue={venue} />
      ))}
      {runs && <VenueAdder />}
      {belongs && userId && (
        <HomeButton home={{ clubId: club.id }} isHome={isHome} userId={userId} page={page} />
      )}
    </FormPanel>
  )
}

/**
 * One venue: its name opens the venue's page, with buttons for the map and for managing beside it
 * and the club's ties to it below.
 */
function VenueRow({ venue }: { venue: Venue }) {
  // Kept whole as well as taken apart, because `manage` needs the view as an argument.
  const view = useClub()
  const { club, runs, page } = view
  const wayTo = useWayToPage()
  const { id, name, claimedByClub } = venue
  const line = venueLine(venue)
  const map = venueMapUrl(venue)
  // Conditions that fail leave `false` in the array, and the filter drops it. A home venue that
  // the club also keeps reads "HOME VENUE · KEPT BY THIS CLUB" in English; with neither tie the
  // line is not rendered.
  const tags = [
    club.homeVenueId === id && tr('Home venue'),
    claimedByClub === club.id && tr('Kept by this club'),
  ].filter(Boolean)
  return (
    <View>
      <View style={rowStyles.row}>
        <Pressable
          accessibilityRole="button"
          {...wayTo('community/venue/[id]', { id })}
          style={({ pressed }) => [rowStyles.name, pressed && styles.pressed]}
        >
          <Text variant="subheading" numberOfLines={2}>
            {name}
          </Text>
          {line !== '' && (
            <Text variant="caption" tone="muted" numberOfLines={2}>
              {line}
            </Text>
          )}
        </Pressable>
        {map && (
          <AccentButton
            size="sm"
            variant="outline"
            title={tr('Map')}
            accessibilityLabel={joinWithColon(tr('Map'), name)}
            onPress={() => void openLink(map)}
          />
        )}
        {runs && (
          <AccentButton
            size="sm"
            variant="outline"
            title={tr('Manage')}
            accessibilityLabel={joinWithColon(tr('Manage'), name)}
            disabled={page.busy}
            onPress={() => manage(view, venue)}
          />
        )}
      </View>
      {tags.length > 0 && (
        <Text variant="label" tone="accent">
          {tags.join(' · ').toUpperCase()}
        </Text>
      )}
    </View>
  )
}

/**
 * Runs from a press, where hooks can't be called, so it takes the club's view as a parameter
 * instead of calling `useClub`.
 */
function manage({ club, administers, page }: ClubView, venue: Venue): void {
  const { id, name, visibility, claimedByClub } = venue
  const isHome = club.homeVenueId === id
  // Running the club isn't enough here: the reader must administer it and the club must be the one
  // that claimed the venue. This decides both whether Release is offered and whether the removal
  // text mentions it.
  const isKept = administers && claimedByClub === club.id
  const cancel: ConfirmButton = { text: tr('Cancel'), style: 'cancel' }

  // Carried out at once, without a second question, unlike releasing and removing.
  const makeHome: ConfirmButton = {
    text: tr('Make It the Home Venue'),
    onPress: () => void page.run(() => updateClub(club.id, { homeVenueId: id })),
  }
  // Only opens a second dialog. The request is sent from the button in that one, so Cancel there
  // changes nothing.
  const release: ConfirmButton = {
    text: tr('Release the Venue'),
    onPress: () =>
      confirm({
        title: tr('Release {name}?', { name }),
        message: tr(
          '{club} still plays there, but its admins no longer edit it. Another club can claim it.',
          { club: club.name },
        ),
        buttons: [
          {
            text: tr('Release It'),
            style: 'destructive',
            // The venue's id comes first here, as in `claimVenue`; `removeClubVenue` and
            // `addClubVenue` take the club's id first.
            onPress: () => void page.run(() => releaseVenue(id, club.id)),
          },
          cancel,
        ],
      }),
  }
  const remove: ConfirmButton = {
    text: tr('Remove from the Club'),
    style: 'destructive',
    onPress: () => {
      // The message names just the consequences that apply. For a home venue that isn't kept, the
      // first two sentences are joined with a space and the third is dropped.
      const sentences = [
        tr('The club no longer shows it as a place it plays.'),
        isHome && tr('It stops being the club’s home venue.'),
        isKept && tr('The club stops keeping it.'),
      ]
      confirm({
        title: tr('Take {name} off the club’s list?', { name }),
        message: sentences.filter(Boolean).join(' '),
        buttons: [
          {
            text: tr('Remove'),
            style: 'destructive',
            onPress: () => void page.run(() => removeClubVenue(club.id, id)),
          },
          cancel,
        ],
      })
    },
  }
  // A public venue that is kept but isn't the home venue offers all four buttons. A private one
  // that isn't kept offers just Remove and Cancel. The order here is the order handed to the
  // dialog.
  const offered = [visibility === 'public' && !isHome && makeHome, isKept && release, remove, cancel]
  confirm({ eyebrow: tr('VENUE'), title: name, buttons: offered.filter((button) => button !== false) })
}

/** Finds venues to add to the club's list. The club can also claim a venue, so that its admins can edit the venue. */
function VenueAdder() {
  const { club, userId, members, page } = useClub()
  const [text, setText] = useState('')
  const [problem, setProblem] = useState<string>()
  // Searches with the text as typed. Of the results only public venues are listed below, so a
  // private one never gets the List or Claim button here.
  const found = useVenueSearch(text)
  // User ids of the members who run the club, which `mayClaimVenue` takes together with the venue
  // and the reader to decide whether Claim is shown.
  const runners = members.filter(runsClub).map((member) => member.userId)
  // Shared by List and Claim. Takes a function, not a promise, so that the request starts only
  // when `page.act` calls it.
  const add = async (action: () => Promise<CommunityResult<true>>) => {
    const result = await page.act(action)
    // Without a result nothing is known about the outcome, so the typed text and any earlier
    // message stay as they are.
    if (!result) return
    // Success has the error `null`, which becomes `undefined` and so removes the message of an
    // earlier failure.
    setProblem(result.error ?? undefined)
    // Emptying the field starts the search afresh for the next venue. After a failure the text
    // stays, so the player can try again without typing it anew.
    if (result.error === null) setText('')
  }
  return (
    <>
      <TextField
        accessibilityLabel={tr('Add a venue the club plays at…')}
        placeholder={tr('Add a venue the club plays at…')}
        autoCorrect={false}
        value={text}
        onChangeText={setText}
      />
      {found
        .filter(({ visibility }) => visibility === 'public')
        .map((venue) => {
          const { id, name, city } = venue
          // Builds either button of a row. The label for screen readers adds the venue's name,
          // since several rows show the same titles.
          const button = (title: string, action: () => Promise<CommunityResult<true>>) => (
            <AccentButton
              size="sm"
              variant="outline"
              title={title}
              accessibilityLabel={joinWithColon(title, name)}
              disabled={page.busy}
              onPress={() => void add(action)}
            />
          )
          return (
            <View key={id} style={rowStyles.row}>
              <View style={rowStyles.name}>
                <Text numberOfLines={2}>{name}</Text>
                {city && (
                  <Text variant="caption" tone="muted">
                    {city}
                  </Text>
                )}
              </View>
              {button(trc('verb', 'List'), () => addClubVenue(club.id, id))}
              {mayClaimVenue(venue, userId, runners) && button(tr('Claim'), () => claimVenue(id, club.id))}
            </View>
          )
        })}
      <Notice tone="danger" text={problem} />
      <Text variant="caption" tone="muted">
        {tr(
          'Listing says the club plays there. Claiming makes the club the venue’s keeper: its admins edit the venue. Add a missing venue from the Community page first.',
        )}
      </Text>
    </>
  )
}

const styles = themedSheet(() => ({ pressed: { opacity: 0.7 } }))
