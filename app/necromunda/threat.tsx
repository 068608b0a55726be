/*
 * Takes the threat screen from the `necromunda` part by its name.
 */
import { parts } from '@/shell/parts'

export default parts.necromunda.page('ThreatScreen')
