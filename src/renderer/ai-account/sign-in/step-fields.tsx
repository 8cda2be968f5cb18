import { useAccountFlow } from './account-flow.ts'
import { CodeField, Field, type FieldLook, NewPasswordFields, PASSWORD_LENGTH_HINT } from './form-controls.tsx'

const WHOLE_ROW = 'col-span-full'

/** The fields of the flow's step, as cells of a grid of one or two columns. */
export function StepFields(shared: { readonly look: FieldLook; readonly disabled: boolean }) {
  const { step, email, password, confirmation, code, update } = useAccountFlow()
  const emailField = {
    ...shared,
    label: 'Email',
    type: 'email',
    autoComplete: 'email',
    value: email,
    onChange: (email: string) => update({ email })
  }
  const passwordField = {
    ...shared,
    label: 'Password',
    type: 'password',
    autoComplete: 'current-password',
    value: password,
    onChange: (password: string) => update({ password })
  }
  const codeField = <CodeField {...shared} value={code} onChange={(code) => update({ code })} className={WHOLE_ROW} />

  switch (step.kind) {
    case 'sign-in':
      return (
        <>
          <Field {...emailField} />
          <Field {...passwordField} />
        </>
      )
    case 'sign-up':
      return (
        <>
          <Field {...emailField} className={WHOLE_ROW} />
          <Field {...passwordField} placeholder={`Password ${PASSWORD_LENGTH_HINT}`} autoComplete="new-password" />
          <Field
            {...passwordField}
            label="Confirm password"
            autoComplete="new-password"
            value={confirmation}
            onChange={(confirmation) => update({ confirmation })}
          />
        </>
      )
    case 'forgot':
      return <Field {...emailField} className={WHOLE_ROW} />
    case 'reset':
      return (
        <>
          {codeField}
          <NewPasswordFields {...shared} password={password} confirmation={confirmation} onChange={update} />
        </>
      )
    case 'sign-up-code':
    case 'mailbox-code':
      return codeField
    case 'google-link':
      return <Field {...passwordField} className={WHOLE_ROW} />
  }
}
