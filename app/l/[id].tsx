/*
 * Shows a shared list with the same screen that `/builder` uses for lists.
 */
import { parts } from '@/shell/parts'

export default parts.sharedList.page('SharedListScreen')
