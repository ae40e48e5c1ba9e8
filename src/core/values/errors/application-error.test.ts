import { expect, test } from 'vitest'
import { ApplicationError } from './application-error.ts'

test('the identity of an error reduces binding errors at any depth and survives a renamed package', () => {
  const refused = ApplicationError.bindingValidationFailed([{ kind: 'global', code: 'schemaUnresolved', cause: {} }])
  const failed = (packageName: string) =>
    ApplicationError.projectGenerationFailed([
      { packageId: 'game', packageName, error: ApplicationError.structuralProblems([refused, refused]), subjects: [] },
    ])
  const identity = ApplicationError.identityValue(failed('Game'), (error) => error.code)
  expect(identity).toMatchObject({
    packageFailures: [{ error: { errors: [{ errors: ['schemaUnresolved'] }, { errors: ['schemaUnresolved'] }] } }],
  })
  expect(ApplicationError.identityValue(failed('My game'), (error) => error.code)).toEqual(identity)
})
