import type { Project } from '#core/model/project/project.ts'
import { FIRST_ROWS, gameWithFeatures } from '#fixtures/shipped-features.ts'

const name = { en: 'x', ja: 'x', ko: 'x' }

/** Features that build on each other, with one row in each table. */
export const stagesProject = (): Promise<Project> =>
  gameWithFeatures(
    {
      rows: {
        'items.Bag': FIRST_ROWS['items.Bag'],
        'items.Item': { gold: FIRST_ROWS['items.Item'].gold },
        'energy.Energy': { stamina: { name, full: 10, minutes: 5 } },
        'stages.Stage': { first: { name, energy: 'stamina', energyCount: 1, item: 'gold', itemCount: 5 } },
      },
    },
    { features: ['items', 'stages'] },
  )
