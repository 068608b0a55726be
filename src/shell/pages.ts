/** The pages of no single game, as their routes name them. */
export { AccountScreen } from './account/AccountScreen'
export { AuthCallbackScreen } from './account/AuthCallbackScreen'
