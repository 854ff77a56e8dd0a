/** The rows of a list reply, or an empty list. */
export { readList as toList } from './replies'
