/*
 * Draws the host, port and security of both mail servers and keeps no state of its own.
 * ServerFields splits the flat draft into two endpoints. Each EndpointFields reports a whole
 * changed endpoint, which ServerFields writes back under the imap or smtp names before it calls
 * the parent. The parent has to pass the new draft in again, or the fields go on showing the old
 * values.
 */
import { Select } from '../kit/select.tsx'
import { fieldClass } from '../kit/styles.ts'
import type { ServerDraft } from './server-draft.ts'

interface ServerFieldsProps {
  readonly servers: ServerDraft
  readonly onChange: (servers: ServerDraft) => void
  readonly fieldClassName?: string
}

/** Name, port and security of the incoming and the outgoing server. */
export function ServerFields({ servers, onChange, fieldClassName = fieldClass }: ServerFieldsProps) {
  const { imapHost, imapPort, imapSecure, smtpHost, smtpPort, smtpSecure } = servers
  return (
    <div className="grid grid-cols-[minmax(0,1fr)_100px] gap-2">
      <EndpointFields
        protocol="IMAP"
        example="imap.example.com"
        defaultPorts={{ tls: '993', starttls: '143' }}
        endpoint={{ host: imapHost, port: imapPort, secure: imapSecure }}
        onChange={({ host, port, secure }) =>
          onChange({ ...servers, imapHost: host, imapPort: port, imapSecure: secure })
        }
        className={fieldClassName}
      />
      <EndpointFields
        protocol="SMTP"
        example="smtp.example.com"
        defaultPorts={{ tls: '465', starttls: '587' }}
        endpoint={{ host: smtpHost, port: smtpPort, secure: smtpSecure }}
        onChange={({ host, port, secure }) =>
          onChange({ ...servers, smtpHost: host, smtpPort: port, smtpSecure: secure })
        }
        className={fieldClassName}
      />
    </div>
  )
}

/**
 * One server's half of the draft, without the imap or smtp prefix. The port is the raw text of its
 * input and may be empty or out of range, as the check is left to toEndpoints.
 */
interface TypedEndpoint {
  readonly host: string
  readonly port: string
  readonly secure: boolean
}

interface EndpointFieldsProps {
  readonly protocol: 'IMAP' | 'SMTP'
  readonly example: string
  /** What a change of security sets the port to. */
  readonly defaultPorts: { readonly tls: string; readonly starttls: string }
  readonly endpoint: TypedEndpoint
  /**
   * Takes the full endpoint, so that a change of security can set secure and port in one call. Two
   * calls in a row would both spread the same old endpoint, and the second would undo the first.
   */
  readonly onChange: (endpoint: TypedEndpoint) => void
  readonly className: string
}

/**
 * Typing a port leaves the security alone, but choosing a security replaces whatever port stood
 * there. With IMAP on port 1993, STARTTLS gives secure false and port 143, and going back to TLS
 * gives 993 rather than 1993.
 */
function EndpointFields({ protocol, example, defaultPorts, endpoint, onChange, className }: EndpointFieldsProps) {
  return (
    <>
      <input
        aria-label={`${protocol} server`}
        placeholder={`${protocol} server (${example})`}
        autoCapitalize="none"
        autoCorrect="off"
        spellCheck={false}
        value={endpoint.host}
        onChange={({ target }) => onChange({ ...endpoint, host: target.value })}
        className={className}
      />
      <input
        type="number"
        min={1}
        max={65_535}
        step={1}
        aria-label={`${protocol} port`}
        placeholder={defaultPorts.tls}
        value={endpoint.port}
        onChange={({ target }) => onChange({ ...endpoint, port: target.value })}
        // Scrolling the form must not count the port up and down.
        onWheel={({ currentTarget }) => currentTarget.blur()}
        className={`${className} [appearance:textfield] [&::-webkit-inner-spin-button]:appearance-none`}
      />
      <div className="col-span-2">
        <Select
          label={`${protocol} security`}
          options={[
            { value: 'tls', label: `${protocol} · TLS` },
            { value: 'starttls', label: `${protocol} · STARTTLS` }
          ]}
          value={endpoint.secure ? 'tls' : 'starttls'}
          onChange={(security) => onChange({ ...endpoint, secure: security === 'tls', port: defaultPorts[security] })}
          className={className}
        />
      </div>
    </>
  )
}
