/** Nobody has to stand in front of a silent server for longer than this, in milliseconds. */
export const patience = 8000
