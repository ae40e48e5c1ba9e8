import type { Project } from '#core/model/project/project.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'

const PACKAGES = 40
const ROWS = 30_000

/** Of 40 packages without any fault, so that all commands go to their end. They share 30,000 rows. */
export function soundProject({ typesInPackage }: { readonly typesInPackage: number }): Project {
  const packages = Array.from({ length: PACKAGES }, (_, index): [string, ShortPackage] => {
    const id = `p${index + 1}`
    const types = Array.from({ length: typesInPackage }, (_, number) => `Offer${number + 1}${id}`)
    return [
      id,
      {
        types: Object.fromEntries(types.map((type) => [type, { properties: { wait: 'int32', note: 'string' } }])),
        rows: Object.fromEntries(types.map((type) => [type, rowsOf(type, ROWS / PACKAGES / typesInPackage)])),
        masterData: {
          Exchange: { model: 'exchange/Namespace', bindings: { name: `static ${id}` } },
          ...Object.fromEntries(types.map((type) => [`${type}s`, offers(type)])),
        },
      },
    ]
  })
  return buildProject(Object.fromEntries(packages))
}

const rowsOf = (type: string, count: number) =>
  Object.fromEntries(Array.from({ length: count }, (_, index) => [`${type}_${index}`, { wait: index, note: 'a' }]))

const offers = (type: string) => ({
  model: 'exchange/RateModel',
  parent: 'Exchange',
  mount: type,
  bindings: { name: `${type}.id`, timingType: 'static await', lockTime: `${type}.wait`, metadata: `${type}.note` },
})
