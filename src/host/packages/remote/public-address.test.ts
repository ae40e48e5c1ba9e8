import { expect, test } from 'vitest'
import { isPublicAddress } from './public-address.ts'

test.each([
  ['140.82.112.5', true],
  ['2606:50c0:8000::154', true],
  ['10.0.0.1', false],
  ['100.64.0.1', false],
  ['169.254.169.254', false],
  ['0.0.0.0', false],
  ['::1', false],
  ['fe80::1%eth0', false],
  ['fd00::1', false],
  ['github.com', false],
])('%s is public: %s', (address, expected) => {
  expect(isPublicAddress(address)).toBe(expected)
})

test.each([
  ['mapped', '::ffff:140.82.112.5', '::ffff:192.168.0.1'],
  ['NAT64', '64:ff9b::8c52:7005', '64:ff9b::c0a8:1'],
  ['6to4', '2002:8c52:7005::1', '2002:c0a8:1::1'],
])('an IPv4 address inside an IPv6 one counts as itself: %s', (_, leadingOut, leadingIn) => {
  expect([isPublicAddress(leadingOut), isPublicAddress(leadingIn)]).toEqual([true, false])
})

test('a NAT64 prefix of the network itself, which may hide the IPv4 address elsewhere, is not trusted', () => {
  expect(isPublicAddress('64:ff9b:1:a00:1:100:808:808')).toBe(false)
})
