/** The pages of no single game, as their routes name them. */
export { RetiredBuildPreviewScreen } from '@/app-services/updates/RetiredBuildPreviewScreen'
export { SharedCollectionScreen } from '@/collection/SharedCollectionScreen'
export { AccountScreen } from './account/AccountScreen'
export { AuthCallbackScreen } from './account/AuthCallbackScreen'
