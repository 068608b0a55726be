export { AnnouncementPreviewScreen as default } from '@/w40k/screens/home/AnnouncementPreviewScreen'
