import type { BuildContext } from '#cli/dsl/records/build-context.ts'

/** What names a package that is not declared would lead to nothing once it is stored. `place` names the first such thing. */
export function requireDependency(context: BuildContext, packageId: string, place: string): void {
  const { dependencyIds, undeclaredDependencies, errors } = context
  if (packageId === context.packageId || dependencyIds.has(packageId) || undeclaredDependencies.has(packageId)) return
  undeclaredDependencies.add(packageId)
  const quoted = JSON.stringify(packageId)
  errors.push({
    kind: 'schemaValidation',
    path: 'package.dependencies',
    message: `${quoted} is missing, which ${place} needs: add ${quoted} with its version, such as "*"`,
  })
}
