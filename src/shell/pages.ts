/** The pages of no single game, as their routes name them. */
export { AnnouncementPreviewScreen } from '@/app-services/news/AnnouncementPreviewScreen'
export { PatchNotesScreen } from '@/app-services/news/PatchNotesScreen'
export { ReportBugScreen } from '@/app-services/reports/ReportBugScreen'
export { SupportDeveloperScreen } from '@/app-services/tips/SupportDeveloperScreen'
export { RetiredBuildPreviewScreen } from '@/app-services/updates/RetiredBuildPreviewScreen'
export { SharedCollectionScreen } from '@/collection/SharedCollectionScreen'
export { AccountScreen } from './account/AccountScreen'
export { AuthCallbackScreen } from './account/AuthCallbackScreen'
