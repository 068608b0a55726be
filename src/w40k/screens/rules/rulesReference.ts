/** Whether the home page (the HQ) has a tile for the complete rules reference. Its pages can be opened either way. */
const RULES_REFERENCE_RELEASED: boolean = false
export const rulesReferenceVisible = (): boolean => RULES_REFERENCE_RELEASED
