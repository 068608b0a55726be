export { TrackRedirect as default } from '@/w40k/screens/tracker/TrackRedirect'
