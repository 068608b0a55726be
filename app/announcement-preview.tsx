export { AnnouncementPreviewScreen as default } from '@/screens/home/AnnouncementPreviewScreen'
