import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trc } from '@/i18n/tr'
import { getHH3Banner } from '@/theme/hh3Banners'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { HQBanner } from '@/ui/home/HQBanner'
import { HQFigure } from '@/ui/home/HQFigure'
import { Icon, type IconName } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { type PressHandlers, useWayToPage } from '@/ui/wayTo'
import type { HH3Data } from '../../data/records'
import { USUAL_POINTS_LIMIT, unitCount } from '../../lists/force'
import { factionById, LEGIONS_SHARED_LIST } from '../../lists/pack'
import type { HH3Roster } from '../../lists/records'
import { rosterTotals } from '../../lists/rosterTotals'
import { warlordDetachmentShown } from '../../lists/slotFilling'
import { useHH3Rosters } from '../../lists/useHH3Rosters'
import { useWayToForce } from '../useWayToForce'
import { sideOf } from '../words'

/** Panel for the active force, with buttons to edit it or to create another. */
export function ActiveForce({ data }: { data: HH3Data }) {
  const { active, ready } = useHH3Rosters(({ active, ready }) => ({ active, ready }))
  const { accent, accentBright } = useFactionTheme().faction
  const wayToForce = useWayToForce()
  const army = factionById(data, active?.legion)?.name ?? 'Legiones Astartes'
  return (
    <Panel accent padded={false} title={tr('Active Force')}>
      <HQBanner
        tall
        title={active ? tg(active.name) : ready ? tr('No Force Mustered') : ''}
        sub={
          active
            ? `${army} · ${sideOf(active.allegiance)}`
            : ready
              ? tr('Forge a new force to begin the Heresy.')
              : ''
        }
        art={active && getHH3Banner(active.legion ?? LEGIONS_SHARED_LIST)}
        tint={accent}
        tintBright={accentBright}
        {...(active && wayToForce(active.id))}
      />
      <View style={styles.body}>
        <Figures data={data} force={active} />
        {active ? (
          <ForceButtons wayToEditor={wayToForce(active.id)} />
        ) : (
          ready && <WayButton title={tr('Forge New Force')} path="/hh3/force/new" icon="spark" />
        )}
        <WayButton title={tr('Import List')} path="/hh3/force/import" />
      </View>
    </Panel>
  )
}

function Figures({ data, force }: { data: HH3Data; force: HH3Roster | undefined }) {
  const points = force ? rosterTotals(data, force).points : 0
  const detachments = force?.detachments.filter((each) => warlordDetachmentShown(data, force, each)) ?? []
  return (
    <View style={styles.figures}>
      <HQFigure label={tr('Points')} value={`${points} / ${force?.pointsLimit ?? USUAL_POINTS_LIMIT}`} />
      <HQFigure label={tr('Units')} value={String(force ? unitCount(force) : 0)} />
      <HQFigure label={tr('Detachments')} value={String(detachments.length)} />
    </View>
  )
}

const ForceButtons = ({ wayToEditor }: { wayToEditor: PressHandlers }) => (
  <>
    <WayButton title={trc('nav', 'Battle Sheets')} path="/hh3/datasheets" icon="chevron-right" />
    <AccentButton fullWidth variant="outline" title={tr('Edit Force')} {...wayToEditor} />
    <WayButton title={tr('Forge New Force')} path="/hh3/force/new" />
  </>
)

interface WayButtonProps {
  title: string
  path: string
  /** A button with an icon is also highlighted: it does what most players want. */
  icon?: IconName
}

function WayButton({ title, path, icon }: WayButtonProps) {
  const wayTo = useWayToPage()
  const { accent } = useFactionTheme().faction
  return (
    <AccentButton
      fullWidth
      variant={icon ? 'solid' : 'outline'}
      title={title}
      left={icon && <Icon name={icon} size={16} color={inkOn(accent)} />}
      {...wayTo(path)}
    />
  )
}

const styles = themedSheet(() => ({
  body: { gap: Spacing.two, padding: Spacing.three },
  figures: { flexDirection: 'row', columnGap: Spacing.four },
  row: { flexDirection: 'row', gap: Spacing.two },
}))
