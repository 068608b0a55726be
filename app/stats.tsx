/*
 * Takes the statistics screen from the `w40k` part by its name.
 */
import { parts } from '@/shell/parts'

export default parts.w40k.page('StatsScreen')
