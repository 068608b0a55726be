import { useRouter } from 'expo-router'

/** Gives the function that opens a page of something; a phone slides the page in while it is being built. */
export function usePreparedPage(page: string, id: string): () => void {
  const router = useRouter()
  return () => router.push({ pathname: `/${page}`, params: { id } })
}
