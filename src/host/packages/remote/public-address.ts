import ipaddr from 'ipaddr.js'

/** Whether the address lies in the public network. An IPv4 address inside an IPv6 one is judged as itself. */
export function isPublicAddress(text: string): boolean {
  if (!ipaddr.isValid(text)) return false
  const address = ipaddr.parse(text)
  const judged = address instanceof ipaddr.IPv6 ? (innerAddress(address) ?? address) : address
  return judged.range() === 'unicast'
}

/** The IPv4 address that a mapped, NAT64 or 6to4 address leads to. */
function innerAddress(address: ipaddr.IPv6): ipaddr.IPv4 | undefined {
  const { parts } = address
  switch (address.range()) {
    case 'ipv4Mapped':
      return ipv4Of(parts.slice(6))
    case 'rfc6052':
      // A longer prefix of the network's own puts the IPv4 address elsewhere.
      return parts.slice(3, 6).every((part) => part === 0) ? ipv4Of(parts.slice(6)) : undefined
    case '6to4':
      return ipv4Of(parts.slice(1, 3))
    default:
      return undefined
  }
}

const ipv4Of = (parts: readonly number[]) => new ipaddr.IPv4(parts.flatMap((part) => [part >> 8, part & 0xff]))
