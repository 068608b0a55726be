/*
 * Draws groups of Stratagems as foldable lists within a collapsible panel. `StratagemGroups`
 * receives finished groups and keeps track of which of them are folded and which row is expanded.
 * It passes each row its open state and a toggle, so a row doesn't decide by itself whether it is
 * open. Controls for using a Stratagem come from the caller through `renderUse`.
 */
import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import type { BySide } from '@/battle/sides'
import { RulesText } from '@/datasheets/RulesText'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { AccentScope, useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { CollapsibleGroup, useCollapsedGroups } from '@/ui/Collapsible'
import { type HoldHandlers, Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { STRATAGEM_LIMITS } from '@/w40k/battle/rules/rows/stratagemLimits'
import { stratagemRules } from '@/w40k/battle/rules/rows/stratagemVerdicts'
import type { Stratagem } from '@/w40k/data/records'
import { StratagemFrame } from '../../shared/StratagemFrame'
import type { SideLook } from '../view'
import type { StratagemGroup } from './stratagemGroups'

interface GroupsProps {
  groups: readonly StratagemGroup[]
  sides: BySide<SideLook>
  /** Renders the controls below each Stratagem that can be used from here. */
  renderUse?: (stratagem: Stratagem, group: StratagemGroup) => ReactNode
}

interface StratagemsPanelProps {
  hold?: HoldHandlers
  /** Only rendered once the panel is open. */
  children: ReactNode
}

export const StratagemsPanel = ({ hold, children }: StratagemsPanelProps) => (
  <Panel title={tr('Stratagems')} collapsible defaultCollapsed hold={hold}>
    {children}
  </Panel>
)

/** Stratagems grouped by detachment. Only one Stratagem is expanded at a time. */
export function StratagemGroups({ groups, sides, renderUse }: GroupsProps) {
  useThemeRepaint()
  const { isOpen, toggle } = useCollapsedGroups()
  // Holds the key of the expanded row, shared by all groups, so opening a row closes the one open
  // before, even in another group. Folding a group doesn't clear it: the row is expanded again
  // when the group is unfolded.
  const [openRow, setOpenRow] = useState<string>()
  return (
    <View style={styles.groups}>
      {groups.map((group) => {
        // `openAtFirst` goes to both `isOpen` and `toggle`, so that the two agree on the state of
        // a group that hasn't been tapped yet.
        const { key, army, stratagems, openAtFirst, readOnly } = group
        // The core group has no army and takes the colors of the player's own side.
        const { accent, bright } = sides[army?.side ?? 'me']
        return (
          <AccentScope key={key} accent={accent} bright={bright}>
            <CollapsibleGroup
              label={army ? `${army.who} · ${tg(army.detachment)}` : tr('Core Stratagems')}
              count={stratagems.length}
              noun={trn(stratagems.length, 'stratagem', 'stratagems')}
              open={isOpen(key, openAtFirst)}
              onToggle={() => toggle(key, openAtFirst)}
            >
              <View>
                {stratagems.map((stratagem, at) => {
                  // The group's key is part of the row's key because the name alone could occur in
                  // two groups, and both rows would then expand together. A core Stratagem gets a
                  // key such as `core:Explosives`.
                  const row = `${key}:${stratagem.name}`
                  const open = openRow === row
                  return (
                    <StratagemRow
                      key={row}
                      strat={stratagem}
                      first={at === 0}
                      fold={{ open, toggle: () => setOpenRow(open ? undefined : row) }}
                      showTarget={army !== undefined}
                      control={readOnly ? undefined : renderUse?.(stratagem, group)}
                    />
                  )
                })}
              </View>
            </CollapsibleGroup>
          </AccentScope>
        )
      })}
    </View>
  )
}

interface StratagemRowProps {
  strat: Stratagem
  first: boolean
  fold: { open: boolean; toggle: () => void }
  /**
   * False for core Stratagems, whose target line is then left out even if the Stratagem has one.
   */
  showTarget: boolean
  /**
   * Absent in read-only groups, and wherever the caller passes no `renderUse`.
   */
  control?: ReactNode
}

export function StratagemRow({ strat, first, fold, showTarget, control }: StratagemRowProps) {
  // The rules of a Stratagem name its limit, which is the key to the table of tags. A limit
  // without a tag shows none.
  const { tag } = STRATAGEM_LIMITS[stratagemRules(strat).limit]
  return (
    <StratagemFrame
      strat={strat}
      first={first}
      fold={fold}
      cost={tr('{cost} CP', { cost: strat.cost })}
      tags={tag ? <Tag label={tr(tag)} /> : null}
      control={control}
      text={({ when, target, effect, restrictions }) => (
        <>
          {when && <Muted text={tr('WHEN {when}', { when: tg(when) })} />}
          {showTarget && target && <Muted text={tr('TARGET {target}', { target: tg(target) })} />}
          <RulesText text={effect} />
          {restrictions && <Muted text={tg(restrictions)} />}
        </>
      )}
    />
  )
}

const Muted = ({ text }: { text: string }) => (
  <Text variant="caption" tone="muted">
    {text}
  </Text>
)

const styles = themedSheet(() => ({ groups: { gap: Spacing.two } }))
