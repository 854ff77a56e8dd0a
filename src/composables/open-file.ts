export interface OpenFileTexts {
  busy: string
  failed: string
  /** By HTTP status. */
  status?: Record<number, string>
  /** No reply at all. */
  noReply?: string
  /** Downloaded, but nothing shows it. */
  cannotOpen?: string
}
/** Downloads a document with the session and shows it; a failure is told. */
export declare function openFile(
  address: string,
  texts: OpenFileTexts & { ok?: 'exact' | '2xx' },
): Promise<boolean>
