const IPV4 = /^(?:(?:25[0-5]|2[0-4]\d|1\d\d|[1-9]?\d)(?:\.(?!$)|$)){4}$/
const HOST_NAME = /^[a-z](?:[a-z\d-]*[a-z\d])?(?:\.[a-z](?:[a-z\d-]*[a-z\d])?)*$/i
const IPV6_GROUP = /^[\da-f]{1,4}$/i

function isIpv6(text: string): boolean {
  const sides = text.split('::').map(side => (side ? side.split(':') : []))
  const end = sides.at(-1) ?? []
  const endsWithIpv4 = IPV4.test(end.at(-1) ?? '')
  if (endsWithIpv4) end.splice(-1, 1, '0', '0')
  const groups = sides.flat()
  const rightNumber = sides.length === 1 ? groups.length === 8 : sides.length === 2 && groups.length < 8
  return rightNumber && groups.every(group => IPV6_GROUP.test(group))
}

/** Whether the text is an IP address or a host name, and nothing else: no port, no brackets, no blanks. */
export const isHost = (text: string): boolean => IPV4.test(text) || HOST_NAME.test(text) || isIpv6(text)
