/** Each number stands beside that of a bare page, measured in turns with it. Nothing here fails for being slow. */
import { availableParallelism, loadavg } from 'node:os'
import { startDemo } from './browser'
import { print } from './report'
import { measureScreens } from './screens'
import { measureScrolling } from './scrolling'
import { measureStart } from './start'

const load = loadavg()[0]!
if (load > availableParallelism() / 2) {
  console.log(`This machine has other work to do (load ${load.toFixed(1)}): all times will be too long.`)
}

console.log('This takes about six minutes.')
const demo = await startDemo()
const results = []
for (const [name, measure] of Object.entries({
  'the start': measureStart,
  'screens that open': measureScreens,
  'a list that scrolls': measureScrolling,
})) {
  console.log(`Measuring ${name} …`)
  // One after the other: side by side they would slow each other.
  results.push(...(await measure(demo)))
}
print(results)
await demo.browser.close()
process.exit()
