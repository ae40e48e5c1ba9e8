import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import { deployLines } from '#core/messages/deploy/deploy-lines.ts'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { marketResources } from '#fixtures/shop-resources.ts'
import type { Bench } from './ratio.ts'

const FAULTY_ROWS = 500

/** Some of its offers do not say how long people wait for what they get. */
function refusedOffers() {
  const rows = Array.from({ length: 20 * FAULTY_ROWS }, (_, index) => [
    `r${index}`,
    index % 20 === 0 ? {} : { wait: index },
  ])
  const project = buildProject({
    core: {
      types: { Offer: { properties: { wait: 'int32' } } },
      rows: { Offer: Object.fromEntries(rows) },
      masterData: marketResources({}, { timingType: 'static await', lockTime: 'Offer.wait' }),
    },
  })
  const pkg = project.getPackage(PackageId.trusted('core'))
  if (pkg === undefined) throw new Error('The project has the package')
  return { project, catalog, pkg }
}

let offers = refusedOffers()
const prepare = () => prepareDeployTemplatePreview(offers).sendPreparation

export const deployWords: Bench = {
  name: 'the lines about 500 of 10,000 rows that a deployment refuses',
  floorName: 'the build that refused them',
  bar: 0.2,
  rounds: 9,
  floor() {
    prepare()
  },
  measured() {
    // The marks of the table stand before anybody deploys it.
    collectPackageValidationDetails(offers)
    const preparation = prepare()
    const names = findingNamesOf({ project: offers.project, t: translateFindings, reader: 'commands' })
    const start = performance.now()
    const { blocking } = deployLines(preparation, offers, names)
    const time = performance.now() - start
    if (blocking[0]?.rows.length !== FAULTY_ROWS) throw new Error('All faulty rows stand in one line')
    return Promise.resolve(time)
  },
  afterEach() {
    offers = refusedOffers()
  },
}
