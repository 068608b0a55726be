/*
 * Takes the threat screen from the `killteam` part by its name.
 */
import { parts } from '@/shell/parts'

export default parts.killteam.page('ThreatScreen')
