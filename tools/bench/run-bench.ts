import { canOpenWindows } from '../../tests/browser/find-browser.ts'
import { ensureBuilt } from '../build/setup.mjs'
import { catalogLoad } from './catalog-load.ts'
import { commandLineStart } from './command-line-start.ts'
import { type Bench, measureRatio } from './ratio.ts'
import { windowStart } from './window-start.ts'

const benches: readonly Bench[] = [commandLineStart, catalogLoad, ...(canOpenWindows() ? [windowStart] : [])]

ensureBuilt()
let missed = 0
for (const bench of benches) {
  const { ratio, floorMs, measuredMs } = await measureRatio(bench)
  const holds = ratio <= bench.bar
  if (!holds) missed += 1
  console.log(
    `${holds ? 'ok  ' : 'SLOW'} ${bench.name}: ${ratio.toFixed(2)} times ${bench.floorName}, at most ${bench.bar} ` +
      `(${measuredMs.toFixed(1)} ms against ${floorMs.toFixed(1)} ms)`,
  )
}
process.exitCode = missed === 0 ? 0 : 1
