/*
 * Takes the battle report and its error page by name from the `w40k` part.
 */
import { parts } from '@/shell/parts'

export default parts.w40k.page('BattleReportScreen')
export const ErrorBoundary = parts.w40k.page('BattleReportErrorPage')
