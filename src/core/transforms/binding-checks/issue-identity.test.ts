import { expect, test } from 'vitest'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { DomainTypeId, MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { DomainTypeName, PackageName } from '#core/values/names/names.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import type { ParameterBindingError } from './binding-issues.ts'
import type { BindingValidationWarning } from './binding-warnings.ts'
import { bindingValidationIssueIdentity } from './issue-identity.ts'

const parentTypeNamed = (name: string): BindingValidationWarning => ({
  kind: 'resourceWarning',
  code: 'externalBindingContextUnavailable',
  reason: 'parentMissingMountPath',
  scope: { kind: 'modelBindings' },
  bindingName: 'price',
  parentResourceId: MasterDataResourceId.trusted('md_shops'),
  parentModel: { service: KvxServiceName.trusted('shop'), modelName: KvxModelName.trusted('ShopModel') },
  mountInheritors: [],
  expectedType: {
    kind: 'ordinary',
    mount: MountPath.local(DomainTypeId.trusted('dt_Shop')),
    label: { kind: 'resolved', name: DomainTypeName.trusted(name) },
  },
})

const undeclaredType = (name: string): BindingValidationWarning => ({
  kind: 'resourceWarning',
  code: 'arrayMembershipUnadopted',
  blocker: {
    kind: 'targetTypeNotDeclared',
    targetTypeName: DomainTypeName.trusted(name),
    packageName: PackageName.trusted(name),
    packageEditable: true,
  },
})

const failedIn = (packageName: string): ParameterBindingError => ({
  kind: 'perParameter',
  code: 'bindingInputInvalid',
  parameterName: 'price',
  cause: ApplicationError.projectGenerationFailed([
    { packageId: 'base', packageName, error: ApplicationError.storageError('full'), subjects: [] },
  ]),
})

test.each([
  ['a type that a parent should read', parentTypeNamed],
  ['a type that nobody declares', undeclaredType],
  ['a package in a cause', failedIn],
])('a finding stays the same when %s gets another name', (_, findingWith) => {
  expect(bindingValidationIssueIdentity(findingWith('Market'))).toBe(
    bindingValidationIssueIdentity(findingWith('Shop')),
  )
})

test('findings at different parameters differ', () => {
  const moved = { ...failedIn('Shop'), parameterName: 'count' }
  expect(bindingValidationIssueIdentity(moved)).not.toBe(bindingValidationIssueIdentity(failedIn('Shop')))
})
