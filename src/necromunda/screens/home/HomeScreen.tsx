/*
 * Gathers the state of the player's Necromunda gangs into the props of the shared home page, which
 * draws it. It reads one selection from the store and passes on the gang in use with its main
 * figures, the texts for having no gang, links and notices. Nothing in a gang is changed here: the
 * buttons and tiles carry a title and a path to go to.
 */
import { DataLossWarning } from '@/app-services/install/Deletion'
import { tallyText } from '@/battle/tally'
import { tr, trn } from '@/i18n/tr'
import { SkirmishGameHome } from '@/lists/SkirmishGameHome'
import { battleRecord, gangRating } from '../../lists/gang'
import { useNecromunda } from '../../lists/gangs'
import type { NecroGang } from '../../lists/records'
import { UnfinishedBattles } from '../UnfinishedBattles'
import { gangCaption } from '../words'

/** The HQ of Necromunda, its start page. */
export function HomeScreen() {
  // `playing` is reduced to yes or no, as this page needs to know only whether a battle is open,
  // not what is in it.
  const { gang, played, count, loaded, trouble, playing } = useNecromunda((state) => ({
    gang: state.active,
    played: state.played,
    count: state.items.length,
    loaded: state.loaded,
    trouble: state.trouble,
    playing: state.battle !== null,
  }))
  // Shared by the `battle` prop and the tile below, so that both show the same title. The path is
  // the same whether a battle is started or resumed.
  const battle = {
    title: playing ? tr('Resume Battle') : tr('Start Battle'),
    path: '/necromunda/battle',
  } as const
  return (
    <SkirmishGameHome
      system="necromunda"
      simulator="/necromunda/threat"
      title={tr('Active Gang')}
      loaded={loaded}
      trouble={trouble}
      inUse={
        gang && {
          name: gang.name,
          caption: gangCaption(gang),
          figures: figuresOf(gang),
          open: {
            title: tr('Open Gang'),
            path: { pathname: '/necromunda/gang/[id]', params: { id: gang.id } },
          },
        }
      }
      none={{
        title: tr('No Gang Yet'),
        make: { title: tr('Found a Gang'), path: { pathname: '/necromunda/gangs', params: { found: '1' } } },
      }}
      battle={battle}
      otherPlayed={played === gang ? undefined : played?.name}
      notices={
        <>
          <UnfinishedBattles />
          <DataLossWarning keeper="account" />
        </>
      }
      tiles={[
        {
          title: tr('My Gangs'),
          sub: trn(count, '{n} gang', '{n} gangs'),
          icon: 'rosters',
          path: '/necromunda/gangs',
        },
        { ...battle, sub: playing ? tr('In progress') : tr('Track a game'), icon: 'battle' },
        { title: tr('Statistics'), sub: tr('Results & win rates'), icon: 'star', path: '/necromunda/stats' },
        { title: tr('Rules'), sub: tr('Look up a rule'), icon: 'patch-notes', path: '/necromunda/rules' },
      ]}
    />
  )
}

/**
 * Battles are left out until the log yields at least one played; the other three show even at
 * zero. A gang with 100 credits and no battles gets Rating, Credits and Reputation.
 */
function figuresOf({ fighters, credits, reputation, log }: NecroGang) {
  const record = battleRecord(log)
  return [
    { label: tr('Rating'), value: String(gangRating(fighters)) },
    { label: tr('Credits'), value: String(credits) },
    { label: tr('Reputation'), value: String(reputation) },
    ...(record.played ? [{ label: tr('Battles'), value: tallyText(record) }] : []),
  ]
}
