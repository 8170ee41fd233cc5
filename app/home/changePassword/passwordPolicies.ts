export interface PasswordPolicies {
  /** Keys of what the server demands, in order. */
  readonly passwordPolicies: readonly string[]
  readonly passwordLength?: string
  readonly passwordRegex?: string
}

const isTrue = (value: string) => value === 'true'

/** Each property of the server with its text and when it counts; the order is that of the list. */
const POLICIES: Readonly<Record<string, { readonly key: string; applies(value: string): boolean }>> = {
  'security.passwordCannotMatchUsername': { key: 'PASSWORD_SHOULD_NOT_MATCH_USER_NAME', applies: isTrue },
  'security.passwordMinimumLength': { key: 'PASSWORD_SHOULD_BE_MINIMUM_CHARACTERS', applies: () => true },
  'security.passwordRequiresUpperAndLowerCase': {
    key: 'PASSWORD_SHOULD_BE_A_MIX_OF_BOTH_UPPER_CASE_AND_LOWER_CASE',
    applies: isTrue,
  },
  'security.passwordRequiresDigit': { key: 'PASSWORD_SHOULD_CONTAIN_DIGITS', applies: isTrue },
  'security.passwordRequiresNonDigit': { key: 'PASSWORD_SHOULD_HAVE_ATLEAST_ONE_NON_DIGIT', applies: isTrue },
  'security.passwordCustomRegex': { key: 'PASSWORD_SHOULD_MATCH_THE_REGEX', applies: Boolean },
}

const positions = Object.keys(POLICIES)

/**
 * What to tell of the server's password properties. Each takes its place in the list as far as that is filled by then.
 */
export function passwordPoliciesOf(properties: Readonly<Record<string, string>>): PasswordPolicies {
  const passwordPolicies: string[] = []
  for (const [name, value] of Object.entries(properties)) {
    const policy = Object.hasOwn(POLICIES, name) ? POLICIES[name] : undefined
    if (policy?.applies(value)) passwordPolicies.splice(positions.indexOf(name), 0, policy.key)
  }
  return {
    passwordPolicies,
    passwordLength: properties['security.passwordMinimumLength'],
    passwordRegex: properties['security.passwordCustomRegex'],
  }
}
