import icon from 'styles/app-icon.svg';

interface AppIconProps {
  size?: number;
  className?: string;
}

/** The program's icon. */
export const AppIcon = ({ size, className }: AppIconProps) => (
  <img src={icon} alt="" width={size} height={size} className={className} draggable={false} />
);
