/**
 * Source folders in import order: a file imports from its own folder and from folders that stand before it.
 * Subfolders belong to the folder that names them; the longest match wins.
 */
export const FOLDER_ORDER: readonly (readonly string[])[] = [
  // Nothing but the keys of the texts, so that code of every folder can name one.
  ['core/messages/text-key.ts', 'core/messages/locales'],
  // What everything is made of: `errors/` and their codes, `conditions/`, `expressions/`, `names/` and identifiers,
  // `types/` of properties with their values and texts, `json/` values, `paths/` into requests and types,
  // `collections/`, `grammars/` of binding documents.
  ['core/values'],
  // The backend's services as one `Catalog`: `files/` verified, read and assembled, `models/` and formats, `schema/`
  // of their fields, `values/` that fit a field, `actions/`, loaders (`bind/`).
  ['core/catalog'],
  // What window and host both know: channels, payloads and replies, closed lists of failures, host events, routes,
  // backend codes.
  ['core/contract'],
  // How the model names types of packages, resources, their parents and sources of rows.
  ['core/model/references'],
  // Where packages come from, what they depend on, their pins, code templates and stack names.
  ['core/model/package-sources'],
  // How requests and properties get their values, and which bindings write over each other.
  ['core/model/bindings'],
  // Reusable requests: parameters, outputs, conditions, and which faults an edit may not add.
  ['core/model/action-transforms'],
  // Resources for master data and for player data, their trees, and what an edit may not add; `master-data/` has the
  // parts of a master data resource.
  ['core/model/resources'],
  // The types that a package declares: their `properties/`, the `identity/` of their rows and the `actions/` that
  // they offer.
  ['core/model/domain-types'],
  // The rows that a package stores, by type, and the elements of the lists inside them.
  ['core/model/instances'],
  // The UI components that a package generates: their items, value sources and conditions, and the names of places
  // inside items.
  ['core/model/ui-components'],
  // A package as one value, its structure apart from its rows: edits, new ids, the stored form, and what its parts
  // say together.
  ['core/model/packages'],
  // The packages of a project together: which depend on which and what closes a circle, in `types/` what their
  // domain types look like after all overlays, in `edits/` which new revisions are accepted, in `installation/` what
  // opening brings in and which releases are pinned.
  ['core/model/project'],
  // Names of the files in a project folder, the order in which they are read, package manifests, and what is wrong
  // with them.
  ['core/model/persistence'],
  // Resources seen from their package: the rows that they read, keys from their parents, links to masters, what a
  // deletion breaks.
  ['core/model/bound-resources'],
  // Types with all that follows from their sources and the catalog: composed properties, `delegated-actions/`, what
  // their targets need.
  ['core/model/compiled-types'],
  // The one class that each type of the project gets: its package, name and members, what disables it; in `methods/`
  // what becomes of delegated actions; labels of types and mounts.
  ['core/model/canonical-types'],
  // The rows of a type as all its packages write them, who wrote a cell, which rows are not sent; in `id-changes/`
  // what follows when rows get new ids.
  ['core/rows/composition'],
  // `sources/`: which property a binding reads; `targets/`: where bindings of player data write; `choices/`: what
  // editors offer; `initial-bindings/`: what fields start with; `fixed-values/`: values bound whole or part by part;
  // `zuq-keys/`: resource names and the mounts that fill their keys; beside them how well types fit catalog fields.
  ['core/rows/binding-analysis'],
  // Which rows of a resource belong to which row of an ancestor.
  ['core/rows/row-scopes'],
  // What the bindings of a resource read and write: `writes/` into which rows, and whether the game client does it;
  // `loaders/` what the client loads.
  ['core/rows/binding-access'],
  // Ids that rows get from their keys, and rows found by id or identity: `keys/`; `references/` tells which row a
  // reference names, as a package sees it or as it is deployed; `deploy/` which rows are sent under which ids;
  // `findings/` which ids keep rows from being sent, and how to mend them.
  ['core/rows/identity'],
  // What is wrong with a cell and how much it matters, references to rows that are not sent, resources written
  // twice.
  ['core/rows/checks'],
  // What a transform sends with all that it calls, requests built for a row, the keys of resources that they name,
  // requests and actions judged by the catalog.
  ['core/transforms/requests'],
  // What is wrong with transforms: their `outputs/`, the `arguments/` of their calls; `overlays/`: which transforms
  // fill or replace an action property; which transforms of a package are ready to be generated.
  ['core/transforms/transform-checks'],
  // Which values come back from the actions in which they were sent, and which requests the game cannot tell apart.
  ['core/transforms/restorability'],
  // Findings about bindings and action programs, and by what one is recognised again; `documents/`: all that one
  // resource binds; `schema/`: bindings judged by the fields that they fill, and what fills fields besides;
  // `user-data/`: the same for player data; `resources/`: structure, references and parents of a resource;
  // `binding-types/`: what bindings read, judged by type and by the values of one row; `memberships/`: lists of a
  // player that mark rows; `analysis/`: what is wrong with a resource, and with all of a package.
  ['core/transforms/binding-checks'],
  // Where the rows of a resource stand in what is sent, who uses a property, and what names rows that are gone;
  // `field-sources/`: where the fields of master data get their values from.
  ['core/transforms/resource-facts'],
  // The mistakes for which a save is refused, each as often as it is there and with the smallest part that is wrong;
  // `user-data/` for resources of player data.
  ['core/transforms/saving'],
  // Rows as they are deployed: where they come from, under which ids; `mapping/` what a package reads, and why it
  // can't; `views/` which declaration decides what is sent, and the values that it leaves out; `runtime-aliases/`
  // how the game finds a row in what was built.
  ['core/deploy/rows'],
  // `source-reads/`: what a row gives to the bindings of a resource; `parent-rows/`: below which parent rows it is
  // written; `row-filter/`: which rows stand below one row of their ancestors.
  ['core/deploy/reads'],
  // The fields of a resource, filled for each row: `programs/` for their actions, `row-json/` for the form that the
  // backend takes, `unplaced-rows/` for rows that are left out, `warnings/` for what is told once.
  ['core/deploy/expansion'],
  // `namespaces/`: which of them are deployed and with what, and which resources to mend for the others; the master
  // data inside them, with the row behind each object: `graph/` tells what can be built, `keys/` fills names of
  // other resources, `elements/` writes the rows.
  ['core/deploy/master-data'],
  // The template of a package, and which warnings keep it from being sent; `preflight/` finds what it leaves out,
  // which of its reports tell a cause, and where people mend it; `preparation/` decides what of a project may be
  // sent or written.
  ['core/deploy/template'],
  // Watching a stack until it settles.
  ['core/deploy/sending'],
  // What pages and commands tell of a package: `packages/` all its findings with their numbers, `types/`,
  // `instances/`, `resources/` and `transforms/` what is wrong with these, `deletion/` what a deletion breaks,
  // `deployment/` each fault of what a package sends once, `catalog-rules/` what the backend asks of the rows that
  // resources send, `identities/` when two findings are the same one, `generated-code/` what the game gets otherwise
  // than its team may expect, as the generator tells it, `action-targets/` what actions give and take, and whether
  // the project has it, `ui-components/` what is wrong with their items, what these can read, and how rows find the
  // row above.
  ['core/validation'],
  // Names, types, literals and signatures of C#, names that would break a game, and all that is assumed of the
  // client SDK.
  ['codegen/csharp-text'],
  // C# read into facts: which types a text declares, and which properties it reads and writes, for each set of
  // symbols that matters.
  ['codegen/csharp-reader'],
  // One function from a record to the text of each kind of C# file; `records/` are what planners fill,
  // `render-task.ts` runs the functions.
  ['codegen/templates'],
  // Plans of the classes through which a game reads its rows, from types and resources alone; rows join in
  // `runtimeRows` and `planAssetRows`.
  ['codegen/binders'],
  // The components by which scenes show rows: `handlers/` for rows and lists, `planning/` and `lowering/` for the UI
  // components that people design.
  ['codegen/components'],
  // All files of a project: `run/` the whole run, `plan/` what each package gets and what refuses it, `layout/`
  // places and GUIDs, `unity-assets/` rows as assets, `authored/` templates that packages bring along, `manifests/`,
  // `writes/` what fills the properties that components show, `usage/` examples for programmers.
  ['codegen/emit'],
  // Errors of a whole project and what each of them stops, and what its deployment and its generated code would say.
  ['core/project-report'],
  // Translator, texts in `locales/{en,ja,ko}`, wording of errors; `findings/` words what is wrong and names the
  // place, by one table for each closed set: `rows/` for cells and ids, `domain-type/`, `bindings/` for values and
  // requests, `transforms/`, `resource-issues/`, and `errors/` for refused edits; `deploy/` words what keeps a
  // package from being sent, a line for each fault; `labels/` what packages, resources and the properties that they
  // read are called; `packages/` why packages were not installed and what they cannot hold; `forecast/` what buttons
  // will do, `generation/` what became of the code, `ui-components/` items and what they read.
  ['core/messages'],
  // Edits as pure commands; `domain-type/commands/` edits types, `domain-type/views/` has them as plain records for
  // pages; `grid/` edits the rows of one type (`grid-payload.ts` has the forms that all of it shares);
  // `master-index/` lists the tables of a project and finds the way to each, `hosting/` lets packages change rows of
  // those that cannot be edited; `bindings/` has what the fields of a resource offer and how their values change,
  // `resources/` edits resources in drafts, `resources/user-data/` tells where players' values can go,
  // `resources/create/` makes new ones with their first values; `action-transforms/` edits transforms, and lets all
  // who call one follow a renamed parameter; `journal/` makes the unsaved ones again over a project that changed on
  // disk; `packages/` installs, updates and renames packages, and loads and saves a project in any repository;
  // `repairs/` mends references and rows that findings name, `ui-components/` edits UI components, `simple-mode/`
  // tells how far a game is and what comes next.
  ['core/editing'],
  // Bounded reads, atomic writes, queued changes, folder locks, the folders that a user picked; `export/` writes
  // generated files.
  ['host/files'],
  // The application data folder: recent projects, Unity links, folders that projects may read.
  ['host/app-data'],
  // A catalog folder, verified and loaded.
  ['host/catalog-files'],
  // The desktop shell: the installed `browser/` and its windows, native `dialogs/`, `pages/` served by the
  // application protocol, `system/` (menu, command in PATH, updates, first instance).
  ['host/shell'],
  // HTTPS client, sign-in, stacks; `sessions/` has what windows do with them: their accounts, the right to deploy,
  // comparisons with the stack.
  ['host/backend'],
  // Packages as files: `package-files/` writes them, `package-folder/` reads them back; packages from elsewhere:
  // `remote/` sources, the `cache/` of what was fetched, folders that the user allowed, features that ship with the
  // application.
  ['host/packages'],
  // Projects on disk: made, checked before they open, watched, `save/`, `load/`.
  ['host/project-store'],
  // Generated files in Unity projects, planned first and then written so that no file of other people changes; what
  // a Unity project is, needs and tells.
  ['host/unity'],
  // One handler for each message channel; `run-application.ts` puts the window together, `project-host.ts` what
  // works on `projects/` and their `packages/`.
  ['host/channels'],
  // Widgets without project knowledge: `dialogs/`, `fields/`, `status/`, `tree/`, `tables/`, `grid/` (a table that
  // is used like a spreadsheet), `popups/`, `notices/`, `layout/`.
  ['ui/kit'],
  // Start-up, bridge to the host, the shipped catalog, stores; `workspace/` has the open projects and runs the
  // commands that edit them, `persistence/` reads and saves them through the host and takes in what others change on
  // disk, `registry/` installs packages through the host, `hooks/` what pages call for that, `compute-queue/` runs
  // what is too expensive for drawing, `navigation/` all that stands around their pages: tabs, sidebar, the
  // project's line, keys, and the question before unsaved work is left; `generation/` has the one run of the
  // generator, `simple/` what simple mode keeps of each project.
  ['ui/shell'],
  // Pages that go through whole projects; `deploy/flow/` deploys from the window, whatever page is shown, and
  // `deploy/dialogs/` draws that; `deploy/page/` shows what packages send, `deploy/export/` writes it into files;
  // `graph/` places and draws pictures of cards and lines; `relations/model/` finds out what packages, resources and
  // types have to do with each other, and `relations/` draws it; `economy/model/` finds out what the rows of a
  // project give and take, and `economy/` draws it; `codegen/` shows the C# and brings it into a Unity project.
  ['ui/views'],
  // One folder a page; `package/` has what stands around all pages of a package: its `tree/`, the dialogs that make
  // and delete things (`package-dialogs.tsx`), and the `overview/`; `resource/` has what all pages of resources
  // share: their frame with the findings, their drafts and the rows of their fields; `transform-call/` edits calls
  // of action transforms, whoever makes them; `master-data-resource/` is the page of master data with its `fields/`
  // and `actions/`; `deletion/` the dialogs that name what a deletion breaks; `domain-type/` is the page of a type:
  // its `properties/`, the `identity/` of its rows, its `actions/`, and in `usage/` who uses it; `ui-component/` is
  // the page of a component, `simple/` has the pages of simple mode, which call the others: `tables/` and
  // `publish/`.
  ['ui/pages'],
  // Options, results, sign-in, projects opened and saved (`project/`).
  ['cli/frame'],
  // Packages from scripts: `module/` has the objects that scripts import, and finds what is wrong with their form;
  // `script/` runs them; `records/` makes records of what they say, with `references/` to names, `types/`,
  // `resources/`, `ui/` and `checks/` of the whole; `ledger/` keeps the ids; `project-checks/` hold the package
  // against its project, `surfaces/` tell the names of all packages.
  ['cli/dsl'],
  // One file a command.
  ['cli/commands'],
  ['main.ts', 'ui/main.tsx', 'ui/draw-application.tsx', 'ui/router.tsx'],
]

/** Pairs of areas that never meet: the first never imports the second. */
export const SEPARATE_AREAS: readonly (readonly [string, string])[] = [
  ['host', 'ui'],
  ['host', 'cli'],
  ['ui', 'host'],
  ['ui', 'cli'],
  ['cli', 'ui'],
  ['cli', 'host/shell'],
  ['cli', 'host/channels'],
]

/** Packages that the pure areas may use, and where. */
export const PURE_PACKAGES: Readonly<Record<string, readonly string[]>> = {
  zod: ['core', 'codegen'],
  semver: ['core', 'codegen'],
  yaml: ['core/deploy/template'],
  i18next: ['core/messages'],
  '@noble/hashes': ['core/values'],
  nunjucks: ['codegen/emit/authored'],
  'web-tree-sitter': ['codegen/csharp-reader'],
}
