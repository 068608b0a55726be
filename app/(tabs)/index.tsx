export { CommandScreen as default } from '@/w40k/screens/home/CommandScreen'
