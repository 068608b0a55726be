/*
 * Loads a club by the handle in the route and shows it as one list under a head with the title,
 * card and tabs. Club joins the loaded data with the reader's membership and puts the result in
 * ClubContext, where Page and ClubCard pick it up through useClub. Page turns the open tab into
 * list rows for members and armies, while the other two tabs are drawn inside the head. A club
 * found under a former handle moves the route to its present one.
 */
import { useLocalSearchParams, useRouter } from 'expo-router'
import { type ReactElement, useDeferredValue, useMemo, useState } from 'react'
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { type ClubPage, clubMembershipOf, readClubPage } from '@/community/clubPage'
import { normalizeHandle } from '@/community/handles'
import type { ClubMember, ClubRoster } from '@/community/records'
import { useLoadedPage } from '@/community/useLoadedPage'
import { tr } from '@/i18n/tr'
import { isWebApp } from '@/platform/webApp'
import { Factions } from '@/theme/factionThemes'
import { AccentScope, useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Spacing, themedSheet } from '@/theme/tokens'
import { ListScreen } from '@/ui/ListScreen'
import { PanelRow } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'
import { useCommunityGameAdapter } from '../game'
import { PagePlaceholder } from '../PagePlaceholder'
import { AboutTab } from './AboutTab'
import { ClubCard } from './ClubCard'
import { HostedEvents } from './HostedEvents'
import { JoinRequests, MemberRow, MembersHeader } from './MembersTab'
import { ClubContext, type ClubView, useClub } from './useClub'

/** The page of a club, remounted for each account so that it never shows another's data. */
export function ClubScreen() {
  const { user, loading } = useAuth()
  // A new key throws away the state of Club and everything below it, including the open tab.
  // Signed out, the key is undefined, so signing in remounts as well.
  return <Club key={user?.id} userId={user?.id} waits={loading} />
}

interface ClubProps {
  userId: string | undefined
  /** True until the app knows whether a user is signed in, and who it is. */
  waits: boolean
}

function Club({ userId, waits }: ClubProps) {
  const { handle = '' } = useLocalSearchParams<{ handle?: string }>()
  const router = useRouter()
  // The key stays undefined while the sign-in is unsettled, because the page is read for a
  // particular userId, and while the route has no handle.
  const page = useLoadedPage<ClubPage>(waits || !handle ? undefined : handle, (before) =>
    readClubPage(handle, userId, before),
  )
  const shown = page.page
  // Kept in state because the notice must outlast the change of route: once the page is read under
  // the new handle, movedFrom may be gone.
  const [former, setFormer] = useState<string>()
  const { handle: present, movedFrom } = shown?.club ?? {}
  usePageEffect(() => {
    if (!movedFrom) return
    setFormer(movedFrom)
    router.setParams({ handle: present })
  }, [movedFrom, present, router])

  // Null means that no club has this handle and gives the text for that. Undefined means that
  // nothing has been loaded yet, so the placeholder gets no such text.
  if (!shown)
    return (
      <PagePlaceholder
        title={tr('Club')}
        none={shown === null && tr('No club goes by @{handle}.', { handle: normalizeHandle(handle) })}
        problem={page.problem}
        onRetry={() => void page.load()}
      />
    )
  // Later entries win, so whatever clubMembershipOf returns replaces fields of the same name in
  // the loaded page.
  const view: ClubView = { ...shown, ...clubMembershipOf(shown, userId), userId, page }
  return (
    <ClubContext value={view}>
      <InClubColours factionId={view.club.factionId}>
        <Page former={former} />
      </InClubColours>
    </ClubContext>
  )
}

function InClubColours({ factionId = '', children }: { factionId?: string; children: ReactElement }) {
  const { faction } = useFactionTheme()
  // A club without a known faction finds no entry here and keeps the accents of the surrounding
  // theme.
  const own = Factions[factionId]
  return (
    <AccentScope
      accent={own ? accentOnPage(own.accent) : faction.accent}
      bright={own ? accentOnPage(own.accentBright) : faction.accentBright}
    >
      {children}
    </AccentScope>
  )
}

// ---- The page ----

type Tab = 'about' | 'members' | 'armies' | 'events'
/**
 * A row holds either a member or an army. The optional undefined fields let code destructure both
 * names from either shape, and let a test of member tell TypeScript which one it has.
 */
type Row = { member: ClubMember; last: boolean; army?: undefined } | { army: ClubRoster; member?: undefined }

/**
 * The assertion holds because a row without a member carries an army.
 */
const keyOf = ({ member, army }: Row) => member?.userId ?? army!.id
const typeOf = ({ member }: Row) => (member ? 'member' : 'army')
function ArmyRow({ army }: { army: ClubRoster }) {
  // This hook needs a component around it: renderRow is a plain function handed to the list and
  // can't call hooks itself.
  const game = useCommunityGameAdapter()
  return <game.ArmyRow army={army} />
}

const renderRow = (row: Row) =>
  row.member ? (
    <PanelRow last={row.last}>
      <MemberRow member={row.member} />
    </PanelRow>
  ) : (
    <View style={styles.row}>
      <ArmyRow army={row.army} />
    </View>
  )

function Page({ former }: { former: string | undefined }) {
  const { club, members, armies, events, page } = useClub()
  const { ArmiesHead } = useCommunityGameAdapter()
  const [tab, setTab] = useState<Tab>('about')
  const choose = (next: Tab) => {
    setTab(next)
    // Reload, since players may have asked to join in the meantime.
    void page.load()
  }
  // Leaves pending requests out of the rows and the member count. Memoized so that the rows below
  // are rebuilt when the members change, not on each render.
  const active = useMemo(() => members.filter(({ status }) => status === 'active'), [members])
  // Deferred, so that the tab reacts to the tap at once and its content follows.
  const open = useDeferredValue(tab)
  // With three active members, last is false, false, true, which tells PanelRow where the panel
  // ends. The about and events tabs yield no rows.
  const rows = useMemo((): Row[] => {
    if (open === 'members') return active.map((member, at) => ({ member, last: at === active.length - 1 }))
    return open === 'armies' ? armies.map((army) => ({ army })) : []
  }, [open, active, armies])
  const { handle } = club
  return (
    <ListScreen
      rows={rows}
      renderRow={renderRow}
      keyOf={keyOf}
      typeOf={typeOf}
      head={
        <View style={styles.head}>
          <ScreenHeader title={club.name} overline={`@${handle}`} />
          {former !== undefined && former !== handle && (
            <Text variant="bodySm" tone="secondary">
              {tr('@{old} is now @{new}.', { old: former, new: handle })}
            </Text>
          )}
          <ClubCard members={active.length} />
          <Segments<Tab>
            tabs
            value={tab}
            onChange={choose}
            options={[
              { value: 'about', label: tr('ABOUT') },
              { value: 'members', label: tr('MEMBERS {n}', { n: active.length }) },
              { value: 'armies', label: tr('ARMIES {n}', { n: armies.length }) },
              { value: 'events', label: tr('EVENTS {n}', { n: events.length }) },
            ]}
          />
          {open === 'about' && (
            <>
              <JoinRequests />
              <AboutTab />
            </>
          )}
          {open === 'members' && <MembersHeader />}
          {open === 'armies' && <ArmiesHead />}
          {open === 'events' && (
            <HostedEvents
              title={tr('Events Under This Banner')}
              events={events}
              empty={
                isWebApp
                  ? tr('No events yet. An admin creates one under Events and picks this club as its host.')
                  : tr('No events yet. An admin creates one on the web and picks this club as its host.')
              }
            />
          )}
        </View>
      }
    />
  )
}

const styles = themedSheet(() => ({ head: { gap: Spacing.three }, row: { paddingBottom: Spacing.two } }))
