import type { DomainPropertyKeyBinding } from './domain-property-key-binding.ts'
import type { ElementProjectionBinding } from './element-projection-binding.ts'
import type { ModelArrayDecodeBinding } from './model-array-decode-binding.ts'
import type { TransformDecodeBinding } from './transform-decode-binding.ts'
import type { ZuqRefBinding } from './zuq-ref-binding.ts'

/** Reads the models or actions of an array field back into properties of its target mount. */
export type DecoderBinding = ModelArrayDecodeBinding | ElementProjectionBinding | TransformDecodeBinding

/** Bindings that only player data has. Their parameter is a whole field of the model. */
export type UserDataOnlyBinding = DomainPropertyKeyBinding | ZuqRefBinding | DecoderBinding
