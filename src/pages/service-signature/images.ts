import { resolveFileUrl } from '@/utils/session/server-address'

/** The server names its pictures below the folder of uploads. */
export const signatureUrl = (image: string | null | undefined): string =>
  image ? resolveFileUrl(`/static/uploads/${image}`) : ''
