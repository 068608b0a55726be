/*
 * Takes the statistics tab from the `hh3` part by the screen's name.
 */
import { parts } from '@/shell/parts'

export default parts.hh3.page('HH3StatsScreen')
