import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { FormPanel } from '@/ui/FormPanel'
import { Text } from '@/ui/Text'
import { activeRunForSetup, type TournamentRunView, tagFor } from '@/w40k/battle/log/tournamentRuns'
import { useTournamentRuns } from '@/w40k/battle/log/useTournamentRuns'
import type { TournamentTag } from '@/w40k/battle/records'
import { todayISO } from '@/w40k/battle/store/battleRecord'

interface TournamentChoiceProps {
  tag: TournamentTag | undefined
  /** Tournament to offer instead of the active one. */
  named?: TournamentRunView
  title?: string
  onChange: (tag: TournamentTag | undefined) => void
}

/** Assigns a game to a round of a tournament. Hidden if there is no tournament to choose. */
export function TournamentChoice({ tag, named, title, onChange }: TournamentChoiceProps) {
  const active = useTournamentRuns(({ views }) => activeRunForSetup(views, todayISO()))
  const run = (named ?? active)?.run
  const rounds = tag?.rounds ?? run?.rounds
  if (rounds === undefined) return null
  const tagOf = (round: number) => (tag ? { ...tag, round } : run && tagFor(run, round))
  return (
    <FormPanel accent={tag !== undefined} title={title ?? tr('Tournament')}>
      <Text variant="caption" tone="secondary" numberOfLines={2}>
        {tag
          ? tr('{name} · Round {n} of {m}', { name: tag.name, n: tag.round, m: tag.rounds })
          : tr('{name} is in progress. Is this one of its games?', { name: run?.name ?? '' })}
      </Text>
      <View accessibilityRole="radiogroup" style={styles.rounds}>
        <Chip
          small
          role="radio"
          on={!tag}
          label={tr('NOT IN A TOURNAMENT')}
          onPress={() => onChange(undefined)}
        />
        {Array.from({ length: rounds }, (_, at) => at + 1).map((round) => (
          <Chip
            key={round}
            small
            role="radio"
            on={tag?.round === round}
            label={tr('Round {round}', { round })}
            onPress={() => onChange(tagOf(round))}
          />
        ))}
      </View>
    </FormPanel>
  )
}

const styles = themedSheet(() => ({
  rounds: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
