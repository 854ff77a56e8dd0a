/** What the endpoints share. */
import { readList } from '../replies'
import { apiRequest } from '../request'

export type Params = Record<string, unknown>
export type Body = object
export type Reply = Record<string, unknown>

/** A list that comes as a whole, however the server wraps it. */
export const askList = async <T = Reply>(target: string): Promise<T[]> => readList(await apiRequest(target))
