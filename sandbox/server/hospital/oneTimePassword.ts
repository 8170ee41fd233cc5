/**
 * Judges the codes that a user gives, answering with HTTP statuses; a resend clears failures and
 * expiry, but not its own count.
 */
const attemptsAllowed = 3
const resendsAllowed = 3

/** One user's way through the one-time password. */
export class OneTimePassword {
  private failures = 0
  private resends = 0
  expired = false

  constructor(private readonly expected: string) {}

  check(given: string): 200 | 401 | 410 | 429 {
    if (this.failures >= attemptsAllowed) return 429
    if (this.expired) return 410
    if (given === this.expected) return 200
    // The third wrong code is already answered with 429: 401, 401, 429.
    return ++this.failures >= attemptsAllowed ? 429 : 401
  }

  resend(): 200 | 429 {
    if (this.resends >= resendsAllowed) return 429
    this.resends++
    this.failures = 0
    this.expired = false
    return 200
  }
}
