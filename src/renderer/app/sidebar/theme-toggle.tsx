/*
 * Flips between the light and dark theme through the useTheme hook. Icon and label name the theme
 * that a click leads to, so a sun shows in the dark, while aria-pressed reports the present state.
 */
import { Moon, Sun } from 'lucide-react'
import { IconButton } from '../../kit/icon-button.tsx'
import { useTheme } from '../../state/theme.ts'

interface ThemeToggleProps {
  readonly glass?: boolean
  readonly className?: string
}

export function ThemeToggle({ glass = false, className = '' }: ThemeToggleProps) {
  const { theme, toggle } = useTheme()
  const dark = theme === 'dark'
  const Icon = dark ? Sun : Moon
  return (
    <IconButton
      label={dark ? 'Switch to light mode' : 'Switch to dark mode'}
      aria-pressed={dark}
      size={glass ? 'lg' : 'md'}
      glass={glass}
      className={className}
      onClick={toggle}
    >
      <Icon size={19} strokeWidth={1.8} />
    </IconButton>
  )
}
