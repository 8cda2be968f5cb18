/*
 * Checks and tidies the details given for a new account or for a change to one, and supplies the
 * sentences shown when they don't fit. Both schemas share the rules for names, password, user name
 * and server, so a field obeys the same limits whether it is added or edited. They differ in what
 * must be there: adding needs an address, a password and a provider, an edit only the account's
 * id.
 */
import { z } from 'zod'
import type { AddAccountInput, UpdateAccountInput } from '../../bridge/accounts.ts'
import { isValidEmail, withAsciiDomain } from '../../shared/email-address.ts'
import {
  type Endpoint,
  MAX_ACCOUNT_LABEL_LENGTH,
  MAX_SENDER_NAME_LENGTH,
  REAL_PROVIDERS
} from '../../shared/providers.ts'

export const MISSING_SERVERS_MESSAGE = 'Enter the IMAP and SMTP server settings'

const MAX_PASSWORD_LENGTH = 1024
const MAX_USERNAME_LENGTH = 320
const MAX_HOST_LENGTH = 253
const MAX_PORT = 65_535
const MAX_ID_LENGTH = 200

const NO_DETAILS_MESSAGE = 'Enter the account details'
const VALID_PORT_MESSAGE = 'Enter a valid port (1-65535)'

/**
 * Trims before it checks, so a line break at the end does no harm: "Work\n" passes as "Work",
 * while "a\nb" is refused. An empty text passes too, as an edit uses it to ask for the default.
 */
const singleLine = (maxLength: number, tooLong: string, notSingleLine: string) =>
  z
    .string()
    .trim()
    .max(maxLength, tooLong)
    .regex(/^[^\r\n]*$/, notSingleLine)

const displayName = singleLine(
  MAX_SENDER_NAME_LENGTH,
  `Use a sender name of up to ${MAX_SENDER_NAME_LENGTH} characters`,
  'The sender name must be a single line'
)

const label = singleLine(
  MAX_ACCOUNT_LABEL_LENGTH,
  `Use an account name of up to ${MAX_ACCOUNT_LABEL_LENGTH} characters`,
  'The account name must be a single line'
)

/** Never trimmed: blanks at its ends belong to a password. */
const password = z.string('Enter the password').min(1, 'Enter the password').max(MAX_PASSWORD_LENGTH)

const username = z.string().trim().max(MAX_USERNAME_LENGTH)

/**
 * Also checks the accounts read from the settings file, so a stricter rule here would make stored
 * accounts drop out of the list. Slashes and "@" are refused, which catches a pasted web or email
 * address.
 */
export const endpointSchema = z.object({
  host: z
    .string('Enter the server host name')
    .trim()
    .min(1, 'Enter the server host name')
    .max(MAX_HOST_LENGTH)
    .regex(/^[^\s/\\@]*$/, 'Enter a valid server host name'),
  port: z.number('Enter the server port').int().min(1, VALID_PORT_MESSAGE).max(MAX_PORT, VALID_PORT_MESSAGE),
  secure: z.boolean()
}) satisfies z.ZodType<Endpoint>

/**
 * The domain is converted before the address is judged, so the check sees its ASCII form. Only the
 * provider `imap` has to bring both servers.
 */
export const addAccountInputSchema = z
  .object(
    {
      email: z
        .string('Enter an email address')
        .trim()
        .overwrite(withAsciiDomain)
        .refine(isValidEmail, 'Enter a valid email address'),
      displayName: displayName.default(''),
      password,
      provider: z.enum(REAL_PROVIDERS, 'Choose a supported mail provider'),
      imap: endpointSchema.exactOptional(),
      smtp: endpointSchema.exactOptional(),
      username: username.exactOptional()
    },
    NO_DETAILS_MESSAGE
  )
  .refine(({ provider, imap, smtp }) => provider !== 'imap' || (imap && smtp), {
    path: ['imap'],
    message: MISSING_SERVERS_MESSAGE
  }) satisfies z.ZodType<AddAccountInput>

/** Strict: a change that isn't known must not look as if it had been made. */
export const updateAccountInputSchema = z.strictObject(
  {
    accountId: z.string('Choose an account').min(1).max(MAX_ID_LENGTH),
    displayName: displayName.exactOptional(),
    label: label.exactOptional(),
    password: password.exactOptional(),
    username: username.exactOptional(),
    imap: endpointSchema.exactOptional(),
    smtp: endpointSchema.exactOptional()
  },
  // A field too many keeps the library's sentence, which names it.
  { error: ({ code }) => (code === 'invalid_type' ? NO_DETAILS_MESSAGE : undefined) }
) satisfies z.ZodType<UpdateAccountInput>
