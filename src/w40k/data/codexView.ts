/*
 * Turns a codex view mode into a translated title and a translated hint; the hint names the new
 * Codex by its label, except in the `current` view.
 */
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { CodexViewMode } from '@/w40k/data/codex'

export function codexViewTitle(view: CodexViewMode): string {
  if (view === 'all') return tr('All')
  return view === 'codex' ? tr('Codex') : tr('Current')
}

export function codexViewHint(view: CodexViewMode, label: string): string {
  const values = { label: tg(label) }
  if (view === 'codex') return tr('Showing {label} and everything it leaves unchanged.', values)
  if (view === 'current') return tr('Showing only what is legal today.')
  return tr('Showing everything, including {label}.', values)
}
