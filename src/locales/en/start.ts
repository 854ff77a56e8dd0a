/** The texts that the sign-in screen needs; the others follow while it stands. */
export default import.meta.glob<Record<string, string>>('./{app,common,login}.json', {
  eager: true,
  import: 'default',
})
