/** A package of the Unity editor without which the generated code does not compile. */
export type RequiredUnityPackage = { readonly packageName: string; readonly minimumVersion: string }

/** Nobody has named any yet. As long as that is so, no update changes the list of a project's packages. */
export const REQUIRED_UNITY_PACKAGES: readonly RequiredUnityPackage[] = []
