import "./ui/theme.css"
