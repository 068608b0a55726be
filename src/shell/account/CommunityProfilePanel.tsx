/*
 * Shows the editable community profile of one account: bio, home city, banner faction, sharing
 * choices and home bases. The values and the saving live in useCommunityProfile; the panel renders
 * its fields and reports each change through edit, passing just the field that changed. BannerArt
 * and HomeBases each keep their own open or closed state and report choices through callbacks, so
 * they never touch the profile themselves. Removing a home base goes straight to letGo and doesn't
 * pass through edit or the save button.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { DraftNotice } from '@/account/DraftNotice'
import { SHARE_GAMES_LABEL } from '@/community/labels'
import type { HomeBase, ShareGamesSetting } from '@/community/records'
import { BIO_MAX } from '@/community/service/profiles'
import { tg } from '@/i18n/content'
import { cutText } from '@/i18n/cutText'
import { joinWithColon, tr, trc } from '@/i18n/tr'
import { FactionList, Factions } from '@/theme/factionThemes'
import { accentOnPage, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { CheckboxRow } from '@/ui/CheckboxRow'
import { Chip } from '@/ui/Chip'
import { FieldButton } from '@/ui/FieldButton'
import { Labelled } from '@/ui/Labelled'
import { LinkButton } from '@/ui/LinkButton'
import { Notice } from '@/ui/Notice'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { useWayToPage } from '@/ui/wayTo'
import { Form } from './controls'
import { useCommunityProfile } from './useCommunityProfile'

/**
 * Applied through cutText on each change, so fields.homeCity is already shortened when it reaches
 * edit. The bio gets the same treatment with BIO_MAX.
 */
const CITY_MAX = 60
/**
 * The label table is the single list of choices: its key order is the order of the chips, and a
 * new setting gets its chip by being added there. The cast is needed because Object.keys returns
 * plain strings.
 */
const AUDIENCES = Object.keys(SHARE_GAMES_LABEL) as ShareGamesSetting[]

/**
 * The username has three states that the panel tells apart. Null means that the profile was read
 * and has no username, which is not the same as undefined, so a plain truthiness test can't
 * replace the null checks below.
 */
interface CommunityProfilePanelProps {
  userId: string
  /** Undefined until the profile has been read. */
  username?: string | null
}

/**
 * The profile that other players see. Needs a `key` for each user, so that a late answer can't fill another user's
 * fields.
 */
export function CommunityProfilePanel({ userId, username }: CommunityProfilePanelProps) {
  const community = useCommunityProfile(userId)
  // While unread is set, the button at the bottom calls readAgain instead of save. The checkboxes
  // for shareEachGame and friendsSeeEvents are rendered only if hasSettings is true.
  const { fields, homes, message, saving, unread, readAgain, hasSettings, canSave, edit, save, letGo } =
    community
  const wayTo = useWayToPage()

  return (
    <Panel title={tr('Community')} headerRight={username ? `@${username}` : undefined}>
      <Form>
        {username === null && (
          <Text variant="caption" tone="muted">
            {tr('Pick a username above to get a public page and a friend code.')}
          </Text>
        )}
        {username !== null && (
          <AccentButton
            fullWidth
            variant="outline"
            title={tr('See Your Public Page')}
            disabled={!username}
            {...wayTo('u/[handle]', { handle: username })}
          />
        )}
        <AccentButton fullWidth variant="outline" title={tr('Friends and Clubs')} {...wayTo('/community')} />
        <DraftNotice of={community} />
        <TextField
          label={tr('ABOUT YOU')}
          multiline
          textAlignVertical="top"
          placeholder={tr('The armies you play, when you play, what you are looking for (optional)')}
          value={fields.bio}
          onChangeText={(text) => edit({ bio: cutText(text, BIO_MAX) })}
          style={styles.bio}
        />
        <TextField
          label={tr('HOME CITY')}
          placeholder={tr('e.g. Springfield, MO')}
          value={fields.homeCity}
          onChangeText={(text) => edit({ homeCity: cutText(text, CITY_MAX) })}
        />
        <BannerArt factionId={fields.factionId} onChoose={(factionId) => edit({ factionId })} />
        <Labelled tone="muted" label={tr('FINISHED GAMES')}>
          <View style={styles.chips}>
            {AUDIENCES.map((audience) => (
              <Chip
                key={audience}
                small
                role="radio"
                label={tr(SHARE_GAMES_LABEL[audience]).toUpperCase()}
                on={fields.shareGames === audience}
                onPress={() => edit({ shareGames: audience })}
              />
            ))}
          </View>
        </Labelled>
        {hasSettings && (
          <CheckboxRow
            label={tr('Share every game I finish with my friends')}
            on={fields.shareEachGame}
            onToggle={() => edit({ shareEachGame: !fields.shareEachGame })}
          />
        )}
        <Text variant="caption" tone="muted">
          {hasSettings && fields.shareEachGame
            ? tr(
                'Every game you finish goes to your friends when it ends. Unshare one from its summary. The setting above picks who the Share switch offers for the rest.',
              )
            : tr(
                'The default for the Share switch on a finished battle. Nothing is shared until you press it; this only picks who the switch offers first. Personal games otherwise stay anonymous in the statistics, as before.',
              )}
        </Text>
        <CheckboxRow
          label={tr('Other players can find me by my handle and see my public page')}
          on={fields.discoverable}
          onToggle={() => edit({ discoverable: !fields.discoverable })}
        />
        {hasSettings && (
          <Labelled tone="muted" label={tr('FRIENDS SEE')}>
            <CheckboxRow
              label={tr('My events and campaigns')}
              on={fields.friendsSeeEvents}
              onToggle={() => edit({ friendsSeeEvents: !fields.friendsSeeEvents })}
            />
          </Labelled>
        )}
        <HomeBases homes={homes} onRemove={(home) => void letGo(home)} />
        <Text variant="caption" tone="muted">
          {tr('Add a home base from a venue’s or a club’s page in the Community.')}
        </Text>
        <Notice text={message?.text} tone={message?.success ? 'success' : 'danger'} />
        {unread ? (
          <AccentButton fullWidth variant="outline" title={tr('Try Again')} onPress={readAgain} />
        ) : (
          <AccentButton
            fullWidth
            title={saving ? tr('Saving…') : tr('Save Community Settings')}
            disabled={!canSave}
            onPress={() => void save()}
          />
        )}
      </Form>
    </Panel>
  )
}

/**
 * Copied before sorting, because sort works in place and would otherwise reorder the shared
 * FactionList for everyone who imports it. Done once when the module loads, not on each render.
 */
const BY_NAME = [...FactionList].sort((a, b) => a.name.localeCompare(b.name))

interface BannerArtProps {
  /** A faction that this version of the app doesn't know is shown as none, but kept. */
  factionId: string
  /**
   * Gets the empty string when the player picks "None", otherwise the id of a faction from the
   * list.
   */
  onChoose: (factionId: string) => void
}

/**
 * Collapsible picker for the banner faction. It holds only whether the list is open; the choice
 * itself comes in as factionId and goes out through onChoose.
 */
function BannerArt({ factionId, onChoose }: BannerArtProps) {
  const [open, setOpen] = useState(false)
  // Undefined for the empty string and for an unknown id, so both get the "None" label. The chips
  // still differ: "None" is lit only for an empty factionId, so an unknown id lights no chip, and
  // the stored value stays until the player picks something.
  const chosen = Factions[factionId]
  // Reports the choice first and then folds the list, so one tap both picks and closes.
  const choose = (id: string) => {
    onChoose(id)
    setOpen(false)
  }
  // The context "banner" lets this "None" be translated apart from the one for home bases, as some
  // languages need different forms.
  const none = trc('banner', 'None')
  const label = chosen ? tg(chosen.name) : none
  return (
    <Labelled tone="muted" label={tr('BANNER ART')}>
      <FieldButton
        label={label}
        accessibilityLabel={joinWithColon(tr('BANNER ART'), label)}
        open={open}
        onPress={() => setOpen(!open)}
      />
      {open && (
        <View style={styles.chips}>
          <Chip small role="radio" label={none.toUpperCase()} on={!factionId} onPress={() => choose('')} />
          {BY_NAME.map(({ id, name, accent }) => (
            <Chip
              key={id}
              small
              role="radio"
              label={tg(name).toUpperCase()}
              accent={accentOnPage(accent)}
              on={id === factionId}
              onPress={() => choose(id)}
            />
          ))}
        </View>
      )}
    </Labelled>
  )
}

/**
 * A venue id decides the kind, so a home with a venue never falls back to its club name. The
 * general words stand in only for a null or undefined name; an empty name would be shown as it is.
 */
const nameOf = ({ venueId, venueName, clubName }: HomeBase): string =>
  venueId ? (venueName ?? tr('A venue')) : (clubName ?? tr('A club'))

interface HomeBasesProps {
  /** Undefined until the home bases have been read. */
  homes: readonly HomeBase[] | undefined
  onRemove: (home: HomeBase) => void
}

/** The home bases load late, so the list starts collapsed and takes the same room before and after. */
function HomeBases({ homes, onRemove }: HomeBasesProps) {
  // Whether the rows are unfolded. If the last home base is removed while this is true, there is
  // simply no row left to show.
  const [open, setOpen] = useState(false)
  // Keeps three cases apart: undefined while the home bases are unread, the empty string for an
  // empty list, and otherwise the joined names, such as "Red Keep, Dice Club".
  const names = homes?.map(nameOf).join(', ')
  // The test against the empty string must be exact, since undefined has to reach the "…" instead
  // of claiming that there are no home bases. In both of these cases names is falsy, so the field
  // below gets no onPress and can't be opened.
  const label = names === '' ? trc('home bases', 'None') : (names ?? '…')
  return (
    <Labelled tone="muted" label={tr('HOME BASES')}>
      <FieldButton
        label={label}
        accessibilityLabel={joinWithColon(tr('HOME BASES'), label)}
        open={open}
        onPress={names ? () => setOpen(!open) : undefined}
      />
      {open &&
        homes?.map((home) => (
          <HomeRow key={home.venueId ?? home.clubId} home={home} onRemove={() => onRemove(home)} />
        ))}
    </Labelled>
  )
}

/**
 * One home base with its remove button. A venue's name links to its page, while a club's name is
 * plain text. The button's accessibility label includes the name, because several rows would
 * otherwise all be read out as just "Remove".
 */
function HomeRow({ home, onRemove }: { home: HomeBase; onRemove: () => void }) {
  const wayTo = useWayToPage()
  const { venueId } = home
  const name = nameOf(home)
  return (
    <View style={styles.home}>
      <View style={styles.name}>
        {venueId ? (
          <LinkButton label={name} {...wayTo('community/venue/[id]', { id: venueId })} />
        ) : (
          <Text>{name}</Text>
        )}
      </View>
      <AccentButton
        size="sm"
        variant="ghost"
        title={tr('Remove')}
        accessibilityLabel={joinWithColon(tr('Remove'), name)}
        onPress={onRemove}
      />
    </View>
  )
}

/**
 * The name takes all the free width, which pushes the remove button to the end of the row.
 * Aligning it to flex-start keeps the link as wide as its text, so the gap beside it isn't
 * tappable.
 */
const styles = themedSheet(() => ({
  bio: { minHeight: 88 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  home: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  name: { flex: 1, alignItems: 'flex-start' },
}))
