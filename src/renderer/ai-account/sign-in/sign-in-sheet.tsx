import { DialogClose, DialogRoot, DialogSheet } from '../../kit/dialog.tsx'
import { useUi } from '../../state/ui.ts'
import { SignedOutCard } from './signed-out-card.tsx'

/** The open sign-in dialog. Closing it drops the waiting action; what was typed stays in the flow. */
export function SignInSheet() {
  return (
    <DialogRoot open onOpenChange={useUi.getState().closeAiSignIn}>
      <DialogSheet className="max-h-[90vh] w-[min(640px,92vw)]">
        <div className="overflow-y-auto p-7">
          <SignedOutCard layout="dialog" />
        </div>
        <div className="absolute top-5 right-5">
          <DialogClose />
        </div>
      </DialogSheet>
    </DialogRoot>
  )
}
