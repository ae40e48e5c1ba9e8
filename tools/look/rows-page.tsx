import { useState } from 'react'
import { type FormField, getModelFormSchema, getTransactionActionFormSchema } from '#core/catalog/schema/form-schema.ts'
import type { GridDefinitionSource } from '#core/editing/master-index/grid-declaration.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import { KvxModelName, KvxServiceName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { ShortProject } from '#fixtures/project-builder.ts'
import { MasterDataGrid } from '#ui/pages/master-data-grid/master-data-grid.tsx'
import { PropertyValueEditor } from '#ui/pages/value-editors/property-value-editor.tsx'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { ShownPackages } from './packages-page.tsx'
import { shownServices as catalog } from './shown-services.ts'
import { answerAsHost } from './start-page.tsx'

const acquire = (itemName: string, more: object = {}) => ({
  action: 'KvxInventory:AcquireItemSetByUserId',
  request: { namespaceName: 'bag', inventoryName: 'main', userId: '{userId}', itemName, acquireCount: 1, ...more },
})

const PROJECT: ShortProject = {
  guilds: {
    types: {
      Item: { properties: { name: 'string' } },
      Coin: { properties: { amount: 'int32', kind: 'enum gold silver' } },
      Price: { properties: { coin: 'inline Coin', isSale: 'bool' } },
      Quest: {
        properties: {
          title: { type: 'localizedString', bindingHint: 'assetDelivery' },
          reward: 'acquireAction',
          tags: 'string[]',
          items: 'ref Item[]',
          steps: {
            elements: { place: 'string', count: 'int32', item: 'ref Item', gifts: { elements: { item: 'ref Item' } } },
            key: ['place'],
          },
          price: { type: 'inline Price', bindingHint: 'assetDelivery' },
          opensAt: 'timestamp',
          note: 'string',
        },
      },
    },
    rows: {
      Item: { sword: { name: '炎の剣' }, shield: { name: '氷の盾' }, bow: { name: '雷鳴の弓' } },
      Quest: {
        'quest-1': {
          title: { ja: '森のはじまり', en: 'Where the woods begin' },
          reward: acquire('sword'),
          tags: ['spring', 'first'],
          items: ['sword', 'axe'],
          steps: [
            { place: 'harbour', count: 3, item: 'sword', gifts: [{ item: 'bow' }] },
            { place: 'harbour', count: 1 },
            { place: 'mill', count: 12 },
          ],
          price: { prop_coin: { prop_amount: 100, prop_kind: 'gold' }, prop_isSale: true, prop_old: 5 },
          opensAt: '2026-08-01T15:00:00Z',
          note: 'はじめての人のための、いちばん短いクエスト。\n二行目。',
        },
        'quest-2': {
          title: { ja: '水車小屋の秘密', ko: '물레방앗간의 비밀' },
          reward: acquire('', { acquireCount: 'many', timeOffset: 5 }),
          opensAt: 'soon',
        },
        'quest-3': {},
      },
    },
    masterData: {
      Bag: { model: 'inventory/Namespace', bindings: { name: 'static bag' } },
      Main: { model: 'inventory/InventoryModel', parent: 'Bag', bindings: { name: 'static main' } },
      Chest: { model: 'inventory/InventoryModel', parent: 'Bag', bindings: { name: 'static chest' } },
    },
  },
}

const EDIT_PACKAGE: GridDefinitionSource = { kind: 'editPackage' }

function QuestRows() {
  const pkg = useProjectPage().project.getPackage(PackageId.trusted('guilds'))
  return (
    pkg && (
      <MasterDataGrid editPkg={pkg} domainTypeId={DomainTypeId.trusted('dt_Quest')} definitionSource={EDIT_PACKAGE} />
    )
  )
}

function RowsPage() {
  answerAsHost({})
  initializeCatalogStore(catalog)
  return <ShownPackages project={PROJECT} page={<QuestRows />} />
}

const EDITED_REQUESTS: readonly (readonly [action: string, request: StaticObject])[] = [
  [
    'KvxInventory:AcquireItemSetByUserId',
    { namespaceName: 'bag', itemName: 'sword', acquireCount: 'many', expiresAt: '2026-08-01T15:00:00Z' },
  ],
  ['KvxInventory:VerifyItemSetByUserId', { verifyType: 'less', count: 5, itemName: 'dragon' }],
  ['KvxQuest:CreateProgressByUserId', { questModelId: '', force: true, config: [{ key: 'stage', value: '1' }] }],
  ['KvxInventory:AcquireSimpleItemsByUserId', { acquireCounts: 'none' }],
]

/** Every kind of catalog value in its editor, as forms of any page use them. */
function ValueEditors() {
  answerAsHost({})
  initializeCatalogStore(catalog)
  const [requests, setRequests] = useState(EDITED_REQUESTS)
  const model = { catalog, service: KvxServiceName.trusted('inventory'), modelName: KvxModelName.trusted('Namespace') }
  const [values, setValues] = useState<StaticObject>({ name: 'bag', transactionSettingV2: {}, logSetting: 'x' })
  return (
    <div className="grid grid-cols-3 gap-6 p-6">
      {requests.map(([action, request], index) => (
        <Fields
          key={action}
          fields={Result.unwrap(getTransactionActionFormSchema(catalog, UnverifiedKvxActionName(action)))}
          values={request}
          onChange={(next) => setRequests(requests.with(index, [action, next]))}
        />
      ))}
      <Fields fields={Result.unwrap(getModelFormSchema(model))} values={values} onChange={setValues} />
      <PropertyValueEditor
        type={{ kind: 'acquireAction' }}
        value={{ action: 'KvxInventory:Gone', request: { count: 1 } }}
        onChange={() => {}}
      />
    </div>
  )
}

type FieldsProps = {
  readonly fields: readonly FormField[]
  readonly values: StaticObject
  readonly onChange: (values: StaticObject) => void
}

const Fields = ({ fields, values, onChange }: FieldsProps) => (
  <div className="flex min-w-0 flex-col gap-2">
    {fields.map(({ name, type }, index) => (
      <div key={name} className="flex flex-col gap-1">
        <span className="text-muted">{name}</span>
        <PropertyValueEditor
          type={type}
          parameterName={name}
          value={values[name]}
          onChange={(value) => onChange({ ...values, [name]: value })}
          commitOn={index % 2 === 0 ? 'confirm' : 'change'}
          testId={`edit-${name}`}
          defaultExpanded
          clearable
        />
      </div>
    ))}
  </div>
)

export const ROWS_SHEETS = { rows: RowsPage, 'value-editors': ValueEditors }
