export { SharedListScreen as default } from '@/w40k/screens/share/SharedListScreen'
