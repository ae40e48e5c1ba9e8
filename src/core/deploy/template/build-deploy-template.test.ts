import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { guildProject } from '#fixtures/guild-project.ts'
import type { ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { buildDeployTemplate } from './build-deploy-template.ts'

function builtFrom(core?: ShortPackage) {
  const project = guildProject(core)
  const pkg = project.getPackage(PackageId.trusted('core'))
  if (pkg === undefined) throw new Error('The project has the package')
  return buildDeployTemplate({ project, catalog, pkg })
}

const templateOf = (core?: ShortPackage) => Result.unwrap(builtFrom(core))

const guild = (name: string, title: string) => `\
          - name: "${name}"
            metadata: "${title}"
            defaultMaximumMemberCount: 10
            maximumMemberCount: 50
            guildMasterRole: "master"
            guildMemberDefaultRole: "member"
            roles:
              - name: "master"
                policyDocument: "{}"
              - name: "member"
                policyDocument: "{}"
`

test('a namespace is sent with the master data below it', () => {
  const { yaml, resourceCount, warnings } = templateOf()
  expect(warnings).toEqual([])
  expect(resourceCount).toBe(2)
  expect(yaml).toBe(`\
KVXTemplateFormatVersion: "2019-05-01"
Resources:
  Guild__CurrentGuildMaster__guilds:
    Type: "KVX::Guild::CurrentGuildMaster"
    Properties:
      NamespaceName: "guilds"
      Settings:
        version: "2024-04-25"
        guildModels:
${guild('red', 'Red')}${guild('blue', 'Blue')}\
      Mode: "direct"
    DependsOn:
      - "Guild__Namespace__guilds"
  Guild__Namespace__guilds:
    Type: "KVX::Guild::Namespace"
    Properties:
      Name: "guilds"
      Description: |-
        line one
        line two
`)
})
