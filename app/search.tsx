export { SearchScreen as default } from '@/w40k/screens/search/SearchScreen'
