import { useSyncExternalStore } from 'react'
import { View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { ROSTER_SORTS_40K } from '@/lists/listSort'
import { NewAndImport } from '@/lists/NewAndImport'
import { NewListsActiveToggle } from '@/lists/NewListsActiveToggle'
import { UnreadableListsNotice } from '@/lists/UnreadableListsNotice'
import { hideUnfinished, useRosterSort } from '@/prefs/commonPrefs'
import { rememberSystem, systemOfEdition } from '@/prefs/gameSystems'
import { usePref } from '@/prefs/usePref'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { CheckboxRow } from '@/ui/CheckboxRow'
import { Panel } from '@/ui/Panel'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { ChoiceToggle } from '@/ui/Toggle'
import { GO_TO_EDITION_LABELS, listsInOtherEditionText, useEdition } from '@/w40k/data/edition'
import type { EditionId } from '@/w40k/data/records'
import { editionRules } from '@/w40k/lists/playRules'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { refusedLists, subscribeRefused } from '@/w40k/lists/rosterSync'
import { CollectionPanel } from './CollectionPanel'

interface RostersHeadProps {
  /** Number of lists in the edition, including hidden ones. */
  count: number
  /** Number of unfinished lists that the player has hidden. */
  hidden: number
}

/** The part above the player's lists: buttons for new lists, problems with stored ones, and the sort order. */
export function RostersHead({ count, hidden }: RostersHeadProps) {
  const { edition } = useEdition()
  const { loaded, trouble } = useRosters(({ loaded, trouble }) => ({ loaded, trouble }))
  return (
    <View style={styles.head}>
      <ScreenHeader showBack={false} title={tr('Lists')} />
      <NewAndImport title={tr('New List')} newPage="/roster/new" importPage="/roster/import" />
      {editionRules(edition).collection && <CollectionPanel />}
      <UnreadableListsNotice trouble={trouble} />
      <RefusedLists />
      {count ? <Controls count={count} hidden={hidden} /> : loaded && trouble !== 'unread' && <NoLists />}
    </View>
  )
}

function RefusedLists() {
  const refused = useSyncExternalStore(subscribeRefused, refusedLists, refusedLists)
  if (!refused.length) return null
  return (
    <Text>
      {trn(
        refused.length,
        "This list can't be sent to your account, so it stays on this device: {names}. Duplicate it and delete the original; the copy reaches your other devices.",
        "{n} lists can't be sent to your account, so they stay on this device: {names}. Duplicate each one and delete the original; the copies reach your other devices.",
        { names: refused.map(({ id, name }) => name || id).join(', ') },
      )}
    </Text>
  )
}

function Controls({ count, hidden }: { count: number; hidden: number }) {
  const [rosterSort, setRosterSort] = useRosterSort()
  const [finishedOnly, setFinishedOnly] = usePref(hideUnfinished)
  return (
    <>
      <View style={styles.controls}>
        <NewListsActiveToggle />
        {(count > 1 || hidden > 0) && (
          <CheckboxRow
            on={finishedOnly}
            onToggle={() => setFinishedOnly(!finishedOnly)}
            label={tr('Hide unfinished lists')}
          />
        )}
        {count > 1 && <ChoiceToggle options={ROSTER_SORTS_40K} value={rosterSort} onChange={setRosterSort} />}
      </View>
      {hidden > 0 && (
        <Text variant="caption" tone="secondary">
          {trn(
            hidden,
            '{n} unfinished list hidden: no units yet, or a rule it breaks.',
            '{n} unfinished lists hidden: no units yet, or a rule they break.',
          )}
        </Text>
      )}
    </>
  )
}

function NoLists() {
  const { setEdition } = useEdition()
  const elsewhere = useRosters((state) => state.listsElsewhere)
  const goTo = (edition: EditionId) => {
    rememberSystem(systemOfEdition(edition).id)
    setEdition(edition)
  }
  return (
    <Panel accent title={tr('No lists yet')}>
      <View style={styles.buttons}>
        {elsewhere && (
          <>
            <Text>{listsInOtherEditionText(elsewhere)}</Text>
            <AccentButton
              fullWidth
              variant="outline"
              title={tr(GO_TO_EDITION_LABELS[elsewhere.edition])}
              onPress={() => goTo(elsewhere.edition)}
            />
          </>
        )}
        <Text tone="secondary">
          {tr('Pick a faction and a points limit, then add units. The total updates as you go.')}
        </Text>
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  head: { gap: Spacing.three },
  buttons: { gap: Spacing.two },
  controls: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: Spacing.three,
    rowGap: Spacing.twoAndHalf,
  },
}))
