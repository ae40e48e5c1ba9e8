import { catalogOfFiles } from '#fixtures/catalog-of-files.ts'

const files = import.meta.glob<object>('../../catalog/{exchange,inbox,inventory,mission,quest,transaction}/*.json', {
  eager: true,
  import: 'default',
})

const service = (name: string, root: string | null) => ({ name, root, selectorVisibility: root !== null })

/** Some services of the real catalog. */
export const shownServices = catalogOfFiles((path) =>
  path === 'services.json'
    ? {
        exchange: service('KVX-Exchange', 'exchange:Namespace'),
        inbox: service('KVX-Inbox', 'inbox:Namespace'),
        inventory: service('KVX-Inventory', 'inventory:Namespace'),
        mission: service('KVX-Mission', 'mission:Namespace'),
        quest: service('KVX-Quest', 'quest:Namespace'),
        transaction: service('Transaction', null),
      }
    : files[`../../catalog/${path}`],
)
