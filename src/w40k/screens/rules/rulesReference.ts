/** Whether the app offers the whole rules reference. The pages behind it are there either way. */
const RULES_REFERENCE_RELEASED: boolean = false
export const rulesReferenceVisible = (): boolean => RULES_REFERENCE_RELEASED
