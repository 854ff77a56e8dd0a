/**
 * Bundles the Japanese texts apart from app, common and login.
 */
export default import.meta.glob<Record<string, string>>(['./*.json', '!./{app,common,login}.json'], {
  eager: true,
  import: 'default',
})
