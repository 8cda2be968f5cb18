/** A mail's subject where it stands for the mail: one without is called so everywhere. */
export function shownSubject(subject: string): string {
  return subject.trim() || '(no subject)'
}
