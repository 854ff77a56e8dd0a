export * from './platform'
export * from './records'
export * from './routes'
export * from './state'
