/**
 * Names of the projects' folders, in the order of their paths. Equal names get folders in front until they differ,
 * because a narrow tab cuts off the end.
 */
export function tabLabels(paths: readonly string[]): readonly string[] {
  const folders = paths.map((path) => path.split(/[\\/]/).filter((folder) => folder !== ''))
  const depths = folders.map(() => 1)
  const labels = () => folders.map((names, index) => names.slice(-(depths[index] ?? 1)).join('/'))
  for (;;) {
    const present = labels()
    const unclear = present.flatMap((label, index) => {
      const isShared = present.indexOf(label) !== present.lastIndexOf(label)
      return isShared && (depths[index] ?? 0) < (folders[index]?.length ?? 0) ? [index] : []
    })
    if (unclear.length === 0) return present
    for (const index of unclear) depths[index] = (depths[index] ?? 1) + 1
  }
}
