/*
 * Lists the bindings of a resource whose model is gone, below an error that names the model. Each
 * binding gets a read-only row, and if editing is allowed a button that takes it out of the
 * bindings through the edit function of the context.
 */
import { X } from 'lucide-react'
import { useContext } from 'react'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { Result } from '#core/values/result.ts'
import { Button } from '#ui/kit/button.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { BindingEditingContext, type Bindings } from './binding-editing.ts'
import { BindingText } from './binding-text.tsx'

type StoredBindingsProps = { location: KvxResourceLocation; bindings: Bindings }

/**
 * Without a model no schema tells the type of a field, so each binding is worded as if it were a
 * string.
 */
const TEXT: CatalogSchemaType = { kind: 'primitive', primitiveType: 'string' }

/** What a resource holds whose model the backend no longer has: it can only be taken away. */
export function StoredBindings({ location: { modelName }, bindings }: StoredBindingsProps) {
  const t = useTranslate()
  const { isEditable, edit } = useContext(BindingEditingContext)
  return (
    <>
      <DiagnosticText severity="error" className="py-1">
        {t('pages:masterDataResourceEditor.modelGone', { model: modelName })}
      </DiagnosticText>
      {bindings.map((binding, index) => {
        // Removal compares the binding object and not its name, so of two bindings for one field
        // only the clicked one goes. The name is therefore not enough as a row key either: two
        // bindings called "a" get "a/0" and "a/1".
        const { parameterName } = binding
        const label = t('pages:masterDataResourceEditor.remove', { name: parameterName })
        return (
          <FieldRow
            // biome-ignore lint/suspicious/noArrayIndexKey: several bindings may name one field
            key={`${parameterName}/${index}`}
            field={{ path: parameterName }}
            label={parameterName}
            end={
              isEditable && (
                <Button
                  variant="quiet"
                  size="icon"
                  aria-label={label}
                  title={label}
                  onClick={() => edit((all) => Result.success(all.filter((other) => other !== binding)))}
                >
                  <X aria-hidden="true" />
                </Button>
              )
            }
          >
            <BindingText binding={binding} type={TEXT} name={parameterName} />
          </FieldRow>
        )
      })}
    </>
  )
}
