/*
 * Checks that `networkOf` cuts IPv6 addresses to four groups without leading zeros and keeps IPv4
 * whole.
 */
import { expect, test } from "vitest"
import { networkOf } from "./clientAddress.ts"

test.each([
  ["192.0.2.7", "192.0.2.7"],
  ["::ffff:192.0.2.7", "192.0.2.7"],
  ["2001:db8:0:12::7", "2001:db8:0:12"],
  ["2001:0DB8::0012:1:2:3:4", "2001:db8:0:12"],
  ["::1", "0:0:0:0"],
])("%s counts as %s", (address, network) => expect(networkOf(address)).toBe(network))
